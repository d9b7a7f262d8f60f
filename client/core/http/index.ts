/** The shared client of the service's HTTP API, and the ports through which it reaches the stores. */
export { type CallInput, callService, type ServiceCallOptions } from './callService'
export { HttpClient, request } from './client'
export {
  BusinessError,
  describeFailure,
  type ServiceFailure,
  SESSION_IDENTITY_CHANGED,
  UnexpectedAnswerError,
} from './errors'
export { askPatiently, PATIENCE_MS } from './patience'
export {
  type AccountContextPort,
  accountContextPort,
  expiredLoginPort,
  type LoadingOverlay,
  type LoadingPort,
  loadingPort,
  type OnboardingPort,
  onboardingPort,
  type RequestDiagnosticsPort,
  requestDiagnosticsPort,
  type ToastPort,
  toastPort,
} from './ports'
export type { ApiEnvelope, BinaryResponse, LoadingSettings, RequestOptions } from './types'

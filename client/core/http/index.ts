/** The shared client of the service's HTTP API, and the ports through which it reaches the stores. */
export { type CallInput, callService, type ServiceCallOptions } from './callService'
export { getHeardAt, request } from './client'
export { BusinessError, describeFailure, isGone, outcomeOf } from './errors'
export { failureText } from './failureText'
export { askAgainSoon, SHORT_LIMITS_MS } from './patience'
export { expiredLoginPort, loadingPort, toastPort } from './ports'
export { isServiceLost, watchServiceReturn } from './serviceReturn'
export type { RequestOptions } from './types'

/** What the client tells the monitoring service. Nothing in here ever throws to its callers. */
export {
  describeAudioDevice,
  describeAudioDiagnosticError,
  type DescribedAudioDevice,
  describeMediaStream,
  describeMediaTrack,
  describeNativeBackgroundDenial,
} from './audio/audioDescriptors'
export {
  buildAudioDiagnosticContext,
  packAudioDiagnosticProperties,
  reportAudioDiagnostic,
} from './audio/audioDiagnostics'
export { encodeDiagnosticParts, splitText } from './monitoring/encodeDiagnosticParts'
export {
  createEvidenceQueue,
  type EvidenceQueue,
  type EvidenceQueueOptions,
} from './monitoring/evidenceQueue'
export {
  ensureArmsInitialized,
  getArmsDiagnosticIdentity,
  getArmsSessionId,
  sendMonitoringEvent,
  trackArmsCustomEvent,
} from './monitoring/monitoring'
export {
  createObservationRateLimiter,
  type ObservationRateLimiter,
  realtimeObservationBudget,
} from './realtime/observationLimiter'
export { flushDiagnosticEvidence, startDiagnosticOperation } from './requests/operations'
export { reportableRoutePath } from './page'
export { quietly } from './quietly'
export {
  createRealtimeDiagnostics,
  realtimeObservation,
  type RealtimeObserverOptions,
} from './realtime/realtimeObserver'
export {
  finishRequestDiagnostic,
  reportRequestNetworkError,
  startRequestDiagnostic,
} from './requests/requestDiagnostics'
export {
  classifyRequestError,
  copyRealtimeDiagnosticCause,
  realtimeDiagnosticCause,
} from './requests/requestErrors'
export {
  reportReconnectEvidence,
  RESUME_DIAGNOSTIC_CALLERS,
  type ResumeDiagnosticCaller,
  startResumeDiagnostic,
} from './realtime/resumeDiagnostics'
export { getDiagnosticSuperProperties, setDiagnosticSuperProperties } from './monitoring/superProperties'
export type * from './types'
export {
  type DiagnosticValue,
  hashDiagnosticValue,
  reportableFields,
  reportableText,
  sanitizeDiagnosticProperties,
  sanitizeDiagnosticValue,
} from './values'
export { loadVendorScript } from './monitoring/vendorScript'
export {
  buildWindowsCaptureDiagnostics,
  planWindowsSystemAudioCapture,
  type WindowsSystemAudioCapturePlan,
  type WindowsSystemAudioMode,
  type WindowsSystemAudioRoute,
} from './audio/windowsCapturePlan'

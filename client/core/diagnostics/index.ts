/** What the client tells the monitoring service. Nothing in here ever throws to its callers. */
export {
  describeAudioDevice,
  describeAudioDiagnosticError,
  type DescribedAudioDevice,
  describeMediaStream,
  describeMediaTrack,
  describeNativeBackgroundDenial,
} from './audioDescriptors'
export {
  buildAudioDiagnosticContext,
  packAudioDiagnosticProperties,
  reportAudioDiagnostic,
} from './audioDiagnostics'
export { encodeDiagnosticParts, splitText } from './encodeDiagnosticParts'
export { createEvidenceQueue, type EvidenceQueue, type EvidenceQueueOptions } from './evidenceQueue'
export {
  ensureArmsInitialized,
  getArmsDiagnosticIdentity,
  getArmsSessionId,
  trackArmsCustomEvent,
} from './monitoring'
export {
  createObservationRateLimiter,
  type ObservationRateLimiter,
  realtimeObservationBudget,
} from './observationLimiter'
export { flushDiagnosticEvidence, startDiagnosticOperation } from './operations'
export { reportableRoutePath } from './page'
export { quietly } from './quietly'
export {
  createRealtimeDiagnostics,
  realtimeObservation,
  type RealtimeObserverOptions,
} from './realtimeObserver'
export {
  finishRequestDiagnostic,
  reportRequestNetworkError,
  startRequestDiagnostic,
} from './requestDiagnostics'
export { classifyRequestError, copyRealtimeDiagnosticCause, realtimeDiagnosticCause } from './requestErrors'
export {
  reportReconnectEvidence,
  RESUME_DIAGNOSTIC_CALLERS,
  type ResumeDiagnosticCaller,
  startResumeDiagnostic,
} from './resumeDiagnostics'
export { getDiagnosticSuperProperties, setDiagnosticSuperProperties } from './superProperties'
export type * from './types'
export {
  type DiagnosticValue,
  hashDiagnosticValue,
  reportableFields,
  reportableText,
  sanitizeDiagnosticProperties,
  sanitizeDiagnosticValue,
} from './values'
export { loadVendorScript } from './vendorScript'
export {
  buildWindowsCaptureDiagnostics,
  planWindowsSystemAudioCapture,
  type WindowsSystemAudioCapturePlan,
  type WindowsSystemAudioMode,
  type WindowsSystemAudioRoute,
} from './windowsCapturePlan'

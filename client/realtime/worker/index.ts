export type { AudioDiagnosticsSession } from '../observation'
export type {
  AudioObservationSession,
  WorkerMessage,
  WorkerEvent,
  WorkerProgressSnapshot,
  WorkerUplinkProbeState,
} from './messages'
export { errorTextOf, saysNoResponse } from './serviceError'
export { CoreTransWorkerTransport, coreTransWorkerTransport } from './transport'
export type { UplinkDiagnosticState } from './transport'

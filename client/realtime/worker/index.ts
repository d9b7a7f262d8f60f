export type { AudioDiagnosticsSession } from '../observation'
export type {
  AudioObservationSession,
  WorkerMessage,
  WorkerEvent,
  WorkerProgressSnapshot,
  WorkerUplinkProbeState,
} from './messages'
export { errorTextOf, saysNoResponse } from './serviceError'
export {
  CONNECTION_ERROR,
  CoreTransWorkerTransport,
  NoSocketError,
  closedBeforeOpen,
  coreTransWorkerTransport,
} from './transport'
export type { UplinkDiagnosticState } from './transport'

export type { AudioDiagnosticsSession } from '../task/observation'
export type {
  AudioObservationSession,
  WorkerMessage,
  WorkerNews,
  WorkerProgressSnapshot,
  WorkerUplinkProbeState,
} from './messages'
export {
  CONNECTION_ERROR,
  CoreTransWorkerTransport,
  NoSocketError,
  closedBeforeOpen,
  coreTransWorkerTransport,
} from './transport'
export type { UplinkDiagnosticState } from './transport'

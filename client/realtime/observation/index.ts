/**
 * Measures the audio of a running task. Safe to import from a worker: nothing here reaches a store,
 * the page or the network by itself.
 */
export { PCM_BYTES_PER_MS, hashPcmFrame, type FrameFingerprint } from './fingerprint'
export {
  AudioFrameStats,
  mergeFrameStats,
  type AudioFrameStatsSnapshot,
  type ObservedFrameMeta,
} from './frameStats'
export {
  createAudioObservation,
  type AudioObservation,
  type AudioObservationContext,
  type AudioObservationReport,
} from './audioObservation'
export {
  createAudioDiagnosticsReporter,
  type AudioDiagnosticReport,
  type AudioDiagnosticsReporter,
  type AudioDiagnosticsSession,
} from './audioDiagnostics'

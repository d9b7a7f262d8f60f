/**
 * The live interpretation task: one store, and the ports through which the feature areas serve it.
 *
 * - `store` lists what the task offers, `liveTask` says who reacts to what, and `parts` what it consists of.
 * - `status` holds the phases, and what becomes of speech in each.
 * - `operations/`: start, pause, resume and stop, each with the service's answer, and how a task ends.
 * - `recovery/`: what follows when the connection is lost, or when the service moves the task.
 * - `connection/`: the socket, and the request that a start or resume sends on it.
 * - `changes/`: what follows by itself when the status, the user or the microphone changes.
 * - `sound/` leads from the microphone to the line (`../line`), `speech/` speaks the translations, and `presentation/`
 *   holds what only presentations have. `diagnostics/` reports.
 *
 * After every wait an operation asks `holdPhase` whether the task is still its own. Everything that belongs to
 * one task is cleared in one place, `operations/ending`.
 */
export { useTransRecordStore } from './store'
export { useRecordingScope } from './account'
export { ACTIVE_TASK_STATUSES, type TaskStatus } from './status'
export type { AiContextData, KeywordResumeMode, TaskId } from './types'
export {
  aiSettingsPort,
  keywordAssistantPort,
  localRecordingsPort,
  personalizationPort,
  recordsPort,
  speechPort,
  speechSharePort,
} from './ports'
export type { RecordingTaskState } from './ports'
export type {
  TargetVoiceConfig,
  TtsConfigSync,
  TtsConfigSyncContext,
  TtsOptions,
  TtsPlaybackConfig,
  TtsPlaybackHealth,
  TtsPlaybackPosition,
  TtsReadyItem,
  TtsSound,
  VoiceCloneActionResult,
  VoiceCloneContext,
  VoiceCloneController,
} from './speech/speechTypes'

/**
 * The live interpretation task: one store, and the ports through which higher rooms serve it.
 *
 * `store` lists what the task offers, `liveTask` puts its parts together. `state` and `status` say which
 * phase may follow which. `course/` leads a task from start to stop, `reconnect/` brings it back when its
 * connection goes, `sound/` carries what is said, `speech/` what is spoken aloud, `resumable/` takes up a
 * presentation that was left open, and `observation/` measures the sound on its way. After every wait an
 * operation asks `holdPhase` whether the task is still its own; what a task that is over may not keep is
 * taken from it in one place, when the status becomes `idle`.
 */
export { useTransRecordStore } from './store'
export { ACTIVE_TASK_STATUSES, canTransition, isActioning } from './status'
export type {
  AiContextData,
  KeywordResumeMode,
  PauseTaskOptions,
  ResumeOperation,
  StartTaskOptions,
  StopTaskOptions,
  TaskId,
  TaskStatus,
} from './types'
export {
  aiSettingsPort,
  keywordAssistantPort,
  localRecordingsPort,
  personalizationPort,
  recordsPort,
  speechPort,
  speechSharePort,
} from './ports'
export type {
  AiSettingsPort,
  KeywordAssistantPort,
  LocalRecordingsPort,
  PersonalizationPort,
  RecordingBridge,
  RecordingScope,
  RecordingTaskState,
  RecordsPort,
  ResumableTaskInfo,
  SpeechPort,
  SpeechSharePort,
  StoredTask,
} from './ports'
export { phoneTaskAudioPort } from './phone'
export type { PhoneSession, PhoneTaskAudioPort } from './phone'
export type {
  TargetVoiceConfig,
  TtsConfigSync,
  TtsConfigSyncContext,
  TtsOptions,
  TtsPlaybackConfig,
  TtsSound,
  VoiceCloneActionResult,
  VoiceCloneContext,
  VoiceCloneController,
} from './speech/speechTypes'

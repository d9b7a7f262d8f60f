/**
 * The live interpretation task: one store, and the ports through which the feature areas serve it.
 *
 * `store` lists what the task offers, `liveTask` joins its `parts/`, each of which needs only those above it.
 * `state` and `status` say which phase may follow which, `reconnect/recovery` what follows a lost connection,
 * and `sound/speechGate` what becomes of speech meanwhile. `lifecycle/` leads a task from start to stop,
 * `reconnect/` restores a lost connection, `sound/` sends the audio, `speech/` drives spoken translations,
 * `resumable/` takes up a presentation that was left open. `requests/` builds what goes to the service,
 * `effects/` reacts to changes of status and session, `feedback/` tells the user, `account/` knows user and
 * workspace, and `diagnostics/` reports. After every wait an operation asks `holdPhase` whether the task is
 * still its own; everything that belongs to one task is cleared in one place, when the status becomes `idle`.
 */
export { useTransRecordStore } from './store'
export { useRecordingScope } from './account/recordingScope'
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
  TtsPlaybackHealth,
  TtsPlaybackPosition,
  TtsReadyItem,
  TtsSound,
  TtsState,
  VoiceCloneActionResult,
  VoiceCloneContext,
  VoiceCloneController,
} from './speech/speechTypes'

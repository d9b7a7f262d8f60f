/** The live interpretation task: one store, and the ports through which higher rooms serve it. */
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
export { phoneTaskAudio } from './phone'
export type { PhoneSession, PhoneTaskAudio } from './phone'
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

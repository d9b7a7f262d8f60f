/** What the operations of the task need of everything else. */
import type { Ref } from 'vue'
import type { ParagraphSegmentationPolicy } from '../launch/paragraphPolicy'
import type { TranscriptState } from '../results/transcriptState'
import type { MessageHandler } from '../socket/dispatcher'
import type { WsAction } from '../socket/protocol'
import type { WebsocketClient } from '../socket/useWebsocket'
import type { LiveSpeakers } from '../speakers/liveSpeakers'
import type { Timers } from '@shared/util/timers'
import type { TaskClock } from './clock'
import type { PreflightOptions } from './lifecycle/preflight'
import type { ResumeTrace } from './lifecycle/resume'
import type { StartAudio } from './lifecycle/start'
import type { ServiceLinkOptions } from './lifecycle/serviceLink'
import type { TransError } from './feedback/errors'
import type { TaskMessages } from './requests/messages'
import type { TaskNotices } from './feedback/notices'
import type { PhoneTaskAudioPort } from './phone'
import type { KeywordAssistantPort, LocalRecordingsPort } from './ports'
import type { ResolvedModel } from './reconnect/resolvedModel'
import type { ValidatedAudio } from './sound/audioValidation'
import type { RecordingSync } from './sound/recordingSync'
import type { TaskSound } from './sound/taskSound'
import type { TaskState } from './state'
import type { StopTaskOptions, TaskId } from './types'
import type { TaskEvents } from './effects/taskEvents'
import type { TaskWorkspace } from './account/workspace'

/** The sound source, with the phone's own questions that elsewhere have one answer. */
export interface ControlAudio<Operation> extends StartAudio<Operation>, ValidatedAudio<Operation> {
  /**
   * Resume passes its own operation along; the parameter may be left out where there is none.
   */
  recoverInterruptedMobileCapture(operation?: Operation): Promise<void>
  /**
   * The close handler ignores this result. The reconnection asks isAndroidReconnectAudioRetained
   * later instead, so that answer has to stay right until the retention is ended.
   */
  retainAndroidTaskAudioForReconnect(): boolean
  isAndroidReconnectAudioRetained(): boolean
  endAndroidReconnectAudioRetention(release?: boolean): void
}

/** How the task speaks, as far as its lifecycle is concerned. */
export interface ControlSpeech {
  /**
   * Called by start, stop and reconnection as well as by quiet(), so it has to allow for repeated
   * calls and for nothing being spoken.
   */
  pauseAll(): void
  /** Queues and the voice that was being switched on. */
  reset(): void
  syncToOwner(): void
  startVoiceClone(failureLog: string): void
  failPendingVoiceClone(): boolean
  describeVoiceClone(): Record<string, unknown>
}

/**
 * Operation is the sound source's own type. The control passes such values on without looking
 * inside, so audio implementations may choose it freely.
 */
export interface TaskControlOptions<Operation> {
  task: TaskState
  timers: Timers
  socket: WebsocketClient
  audio: ControlAudio<Operation>
  sound: TaskSound
  speech: ControlSpeech
  clock: TaskClock
  notices: TaskNotices
  phone: PhoneTaskAudioPort
  workspace: TaskWorkspace
  model: ResolvedModel
  /**
   * The link's remaining options are filled in by createTaskControl. messages is also taken out
   * there for start, resume and reconnection.
   */
  requests: Pick<ServiceLinkOptions, 'resolveLaunch' | 'getWsUrl'> & { messages: TaskMessages }
  recording: RecordingSync
  keywords: KeywordAssistantPort
  /**
   * bridge() may give nothing, so callers must allow for that.
   */
  recordings: Pick<LocalRecordingsPort, 'waitForRecordingHandoff' | 'currentId' | 'bridge'>
  stopOnService(taskId: TaskId, options?: StopTaskOptions): Promise<unknown>
  transcript: Pick<TranscriptState, 'clearTranscript'>
  speakers: Pick<LiveSpeakers, 'resetSpeakers' | 'waitForRealtimeSpeakerOperations'>
  /**
   * Null is a third state beside true and false, so a plain truth test would merge it with false.
   */
  activeDiarizationEnabled: Ref<boolean | null>
  paragraphSegmentationPolicy: Ref<ParagraphSegmentationPolicy>
  /**
   * The three left out are supplied by createTaskControl, which ties the check to the same task
   * status, observer and phone as the start itself.
   */
  preflight: Omit<PreflightOptions, 'taskStatus' | 'stage' | 'reconcileColdLaunch'>
  /** What the results, the voices and the keyword assistant want to hear of the service. */
  messageHandlers(): Partial<Record<WsAction, MessageHandler>>
  /**
   * The operation comes first, so one observer can serve both start and stop.
   */
  observer: {
    stage(operation: 'start' | 'stop', stage: string): void
    recordError(operation: 'start' | 'stop', error: unknown): void
    beginResume(reason: string): ResumeTrace
    copyCause(from: unknown, to: TransError): void
  }
  askToSignInAgain(): void
  showAutoPause(reason: string): void
  /**
   * Registering the stop listener is left to the store, which takes it from ending.events; the
   * lifecycle can merely report.
   */
  events: Omit<TaskEvents, 'setOnTaskStopped'>
}

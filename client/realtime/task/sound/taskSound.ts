/** What the task hears: from the microphone to the service and into the recording, and what is lost on the way. */
import { onScopeDispose } from 'vue'
import type { useAudioStreamStore } from '@/audio'
import { realtimeObservation } from '@/core/diagnostics'
import { useClientFeatureFlagsStore } from '@/core/flags'
import { isApp } from '@/core/platform'
import { WsAction } from '@shared/service/socketActions'
import {
  captionLatencyProbe,
  createAudioUplink,
  reportWebsocketDiagnostic,
  type UplinkSocket,
  type WebsocketClient,
} from '../../line'
import { createAudioDiagnosticsReporter } from '../../observation/audioDiagnostics'
import { createAudioObservation } from '../../observation/audioObservation'
import type { TaskChoice } from '../choice'
import type { TaskConnection } from '../connection/taskConnection'
import { phoneTaskAudioPort as phone } from '../phonePort'
import { localRecordingsPort as recordings, recordsPort as records } from '../ports'
import type { TaskSession } from '../session'
import type { TaskState } from '../status'
import { createAudioEvidence, type EvidenceSocket } from './audioEvidence'
import { createAudioValidation } from './audioValidation'
import { createTaskCapture } from './capture'
import { createPipelineChoice } from './pipelineChoice'
import { createRecordingSync } from './recordingSync'
import { createSpeechLoss } from './speechLoss'

type TaskSocket = UplinkSocket & EvidenceSocket & Pick<WebsocketClient, 'send'>
type TaskMicrophone = Pick<
  ReturnType<typeof useAudioStreamStore>,
  | 'getRealtimePcmCaptureMode'
  | 'getRecordingState'
  | 'pauseRecording'
  | 'resumeRecording'
  | 'setAudioDataListener'
  | 'setRealtimePcmCaptureMode'
  | 'setRealtimePcmCaptureObservationListener'
  | 'startRecording'
  | 'stopRecording'
>

export interface SoundPathOptions {
  task: TaskState
  socket: TaskSocket
  audio: TaskMicrophone
  activeModel(): string
  languagePairs(): readonly string[]
  refreshFeatureFlags(): Promise<unknown>
  onSoundLost(audioMs: number): void
  pushToRecording(frame: Int16Array): void
}

/** From the microphone to the service, with what is measured on the way. */
export function createSoundPath(options: SoundPathOptions) {
  const { task, socket, audio } = options
  const keepsUplinkEvidence = !isApp()

  /** Reports about sound name the connection that it travelled on. */
  function report(name: string, properties: Record<string, unknown>): void {
    reportWebsocketDiagnostic(name, { ...properties, ...socket.getDiagnosticProperties() })
  }

  const pipeline = createPipelineChoice({
    activeModel: options.activeModel,
    setCaptureMode: (mode) => audio.setRealtimePcmCaptureMode(mode),
    refreshFeatureFlags: options.refreshFeatureFlags,
  })
  const observation = createAudioObservation({
    report: (properties) => report('soniox_audio_observation', properties),
  })
  const diagnostics = createAudioDiagnosticsReporter({
    now: () => performance.now(),
    sendReport: (data) => socket.send(WsAction.AUDIO_DIAGNOSTIC, data),
    getWebsocketBufferedBytes: () => socket.getBufferedAmount(),
    getCaptionLatency: () => captionLatencyProbe.snapshot(),
    onProgress: (stage) => realtimeObservation.progress(stage),
  })
  const uplink = createAudioUplink({
    socket,
    taskStatus: task.taskStatus,
    currentTaskId: task.currentTaskId,
    isStableUplinkActive: pipeline.isStableUplinkActive,
    speechGate: task.speechGate,
    onSoundLost: options.onSoundLost,
    observation,
    diagnostics,
    pushToRecording: options.pushToRecording,
    keepsUplinkEvidence,
  })
  const evidence = createAudioEvidence({
    socket,
    observation,
    diagnostics,
    currentTaskId: task.currentTaskId,
    capturePipeline: pipeline.capturePipeline,
    activeModel: options.activeModel,
    languagePairs: options.languagePairs,
    captureMode: () => audio.getRealtimePcmCaptureMode(),
    keepsUplinkEvidence,
    beginQueueEvidence: uplink.beginEvidence,
    report,
  })
  const capture = createTaskCapture({
    getRecordingState: () => audio.getRecordingState,
    startRecording: () => audio.startRecording(),
    resumeRecording: () => audio.resumeRecording(),
    pauseRecording: () => audio.pauseRecording(),
    stopRecording: () => audio.stopRecording(),
  })

  audio.setRealtimePcmCaptureObservationListener(diagnostics.recordCapture)

  return {
    pipeline,
    uplink,
    evidence,
    capture,
    report,
    receiveFrames: (): void => audio.setAudioDataListener(uplink.handleFrame),
    dispose(): void {
      audio.setAudioDataListener(null)
      audio.setRealtimePcmCaptureObservationListener(null)
      uplink.dispose()
    },
  }
}

export function createTaskSound(
  session: TaskSession,
  { selection, activeModel }: TaskChoice,
  connection: TaskConnection,
) {
  const { task, account, audio, timers } = session
  const loss = createSpeechLoss(session, connection.stuckMs)
  const recording = createRecordingSync({
    task,
    recordings,
    scope: account.recordingScope,
    isAppAudio: () => phone.isActive(),
    workspaceId: session.workspace.accountId,
    taskName: (taskId) => records.taskName(taskId),
  })
  const path = createSoundPath({
    task,
    socket: connection.socket,
    audio,
    activeModel,
    languagePairs: () => selection.activeTransLangList.value,
    refreshFeatureFlags: () => useClientFeatureFlagsStore().refreshClientFeatureFlagsForTask(),
    onSoundLost: loss.noteDiscarded,
    pushToRecording: (frame) => recordings.push(frame),
  })
  onScopeDispose(() => {
    recording.dispose()
    path.dispose()
  })
  return {
    ...path,
    validateAudio: createAudioValidation(audio, timers),
    recording,
    loss,
    pipelineName: () => path.pipeline.capturePipeline.value,
  }
}

export type TaskSound = ReturnType<typeof createTaskSound>

/** The sound of the task: how it is captured, where each frame goes, and what is measured on the way. */
import type { useAudioStreamStore } from '@/audio'
import { realtimeObservation } from '@/core/diagnostics'
import { isApp } from '@/core/platform'
import { captionLatencyProbe } from '../../uplink/captionLatency'
import { uplinkHealth } from '../../uplink/uplinkHealth'
import { reportWebsocketDiagnostic } from '../../socket/diagnostics/reports'
import { reportUplinkEvidence } from '../../socket/diagnostics/uplinkEvidence'
import { WsAction } from '../../socket/protocol'
import type { WebsocketClient } from '../../socket/useWebsocket'
import { createAudioDiagnosticsReporter } from '../../observation/audioDiagnostics'
import { createAudioObservation } from '../../observation/audioObservation'
import type { TaskState } from '../state'
import { createAudioEvidence, type EvidenceSocket } from './audioEvidence'
import { createAudioUplink, type UplinkSocket } from './audioUplink'
import { createTaskCapture } from './capture'
import { createCapturePipeline } from './capturePipeline'

type TaskSocket = UplinkSocket & EvidenceSocket & Pick<WebsocketClient, 'getDiagnosticProperties' | 'send'>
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

export interface TaskSoundOptions {
  task: TaskState
  socket: TaskSocket
  audio: TaskMicrophone
  activeModel(): string
  languagePairs(): readonly string[]
  refreshFeatureFlags(): Promise<unknown>
  onSoundLost(audioMs: number): void
  pushToRecording(frame: Int16Array): void
}

export function createTaskSound(options: TaskSoundOptions) {
  const { task, socket, audio } = options
  const keepsUplinkEvidence = !isApp()

  /** Reports about sound name the connection that it travelled on. */
  function report(name: string, properties: Record<string, unknown>): void {
    reportWebsocketDiagnostic(name, { ...properties, ...socket.getDiagnosticProperties() })
  }

  const pipeline = createCapturePipeline({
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
    onHealthChange: (state) => {
      uplinkHealth.value = state
    },
    keepsUplinkEvidence,
    reportEvidence: (evidence, owner) => void reportUplinkEvidence(evidence, owner),
    reportDrop: (drop) =>
      report('audio_uplink_drop', {
        audio_pipeline: pipeline.capturePipeline.value,
        dropped_from_seq: drop.droppedFromSeq,
        dropped_to_seq: drop.droppedToSeq,
        dropped_frames: drop.droppedFrames,
        dropped_audio_ms: Math.round(drop.droppedAudioMs),
        remaining_queue_ms: Math.round(drop.remainingQueueMs),
      }),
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

/**
 * The way of each frame that is captured on the page: always into the local recording, and while the task runs
 * to the service, through the paced queue or straight on the socket. While the connection is being replaced
 * the sound waits. What the worker takes from the microphone doesn't come by here.
 */
import { watch, type Ref } from 'vue'
import { reportUplinkDrop, reportUplinkEvidence } from '../diagnostics/uplinkReports'
import type { UplinkEvidenceFields } from '../diagnostics/uplinkReports'
import type { UplinkEvidence } from '../queue/evidence'
import { FRAME_FATES, type SpeechGate } from '../queue/gate'
import type { AudioDiagnosticsReporter } from '../../observation/audioDiagnostics'
import type { AudioObservation } from '../../observation/audioObservation'
import type { ObservedFrameMeta } from '../../observation/frameStats'
import { createDrainAudioBuffer } from './drainBuffer'
import { copyBytes, createRuntimeAudioUplinkQueue } from './pageQueue'
import { uplinkHealth } from './uplinkHealth'
import type { WebsocketClient } from './useWebsocket'

export type UplinkSocket = Pick<
  WebsocketClient,
  | 'clientConnectionId'
  | 'getBufferedAmount'
  | 'getDiagnosticProperties'
  | 'getSoundDelayMs'
  | 'getUplinkDiagnosticState'
  | 'isConnected'
  | 'sendBinary'
  | 'setAudioGate'
  | 'setWorkerSoundLossListener'
>

export interface AudioUplinkOptions {
  socket: UplinkSocket
  taskStatus: Readonly<Ref<string>>
  currentTaskId: Readonly<Ref<UplinkEvidenceFields['task']>>
  speechGate: Readonly<Ref<SpeechGate>>
  isStableUplinkActive(): boolean
  /** Sound was given up unsent, here or in the worker. */
  onSoundLost(audioMs: number): void
  observation: AudioObservation
  diagnostics: AudioDiagnosticsReporter
  pushToRecording(frame: Int16Array): void
  keepsUplinkEvidence: boolean
}

/** Exactly the frame's bytes; the capture may use the rest of its buffer for something else. */
function bytesOf(frame: Int16Array): ArrayBuffer {
  const { buffer, byteLength } = frame
  return buffer instanceof ArrayBuffer && byteLength === buffer.byteLength ? buffer : copyBytes(frame)
}

export function createAudioUplink(options: AudioUplinkOptions) {
  const { socket, speechGate, observation, diagnostics } = options
  let queuedAudioMs = 0
  let lastFrame: object = {}
  let evidenceOwner: UplinkEvidenceFields | null = null

  function sendAudioFrame(frame: ArrayBuffer): boolean {
    const sent = socket.sendBinary(frame)
    diagnostics.recordTransportSend(frame, sent)
    return sent
  }

  function reportEvidence(evidence: UplinkEvidence): void {
    if (evidenceOwner?.task !== options.currentTaskId.value) return
    if (evidenceOwner?.connection !== String(socket.clientConnectionId.value ?? '')) return
    reportUplinkEvidence(evidence, evidenceOwner)
  }

  const queue = createRuntimeAudioUplinkQueue({
    onHealthChange: (state) => {
      uplinkHealth.value = state
    },
    onEvidence: options.keepsUplinkEvidence ? reportEvidence : undefined,
    diagnosticTransport: () => ({
      ...socket.getUplinkDiagnosticState(),
      status: options.taskStatus.value,
      ...lastFrame,
    }),
    transport: {
      isConnected: () => socket.isConnected.value && speechGate.value === 'open',
      bufferedAmount: () => socket.getBufferedAmount(),
      soundDelayMs: () => socket.getSoundDelayMs(),
      sendBinary(frame) {
        const sent = sendAudioFrame(frame)
        if (!sent) observation.recordSendFailure(queuedAudioMs, socket.getBufferedAmount())
        return sent
      },
    },
    onEnqueue(step) {
      queuedAudioMs = step.queuedAudioMs
      observation.recordQueue(step.queuedAudioMs, socket.getBufferedAmount())
      diagnostics.recordQueueEnqueue(step)
    },
    onSend(step) {
      queuedAudioMs = step.queuedAudioMs
      observation.recordSent(step.data, step.queuedAudioMs, socket.getBufferedAmount())
      diagnostics.recordQueueSend(step)
    },
    onDrop(drop) {
      observation.recordDrop(drop.droppedFrames)
      diagnostics.recordDrop(drop)
      reportUplinkDrop(drop, socket.getDiagnosticProperties())
      options.onSoundLost(drop.droppedAudioMs)
    },
    onDiscard: options.onSoundLost,
  })
  const drain = createDrainAudioBuffer(sendAudioFrame, options.onSoundLost)
  socket.setWorkerSoundLossListener(options.onSoundLost)

  function queueFrame(frame: Int16Array, meta: ObservedFrameMeta): void {
    if (FRAME_FATES[speechGate.value] === 'drop') return
    observation.recordCapture(meta)
    if (options.keepsUplinkEvidence) {
      lastFrame = {
        source: meta.source,
        captureSequence: meta.captureSequence,
        captureAudioTimeMs: meta.captureAudioTimeMs,
        captureCallbackAt: Date.now(),
      }
    }
    queue.enqueue(frame)
  }

  function sendOrHold(frame: Int16Array): void {
    const fate = FRAME_FATES[speechGate.value]
    if (fate === 'send' && socket.isConnected.value) sendAudioFrame(bytesOf(frame))
    if (fate === 'keep') drain.bufferDrainAudioChunk(copyBytes(frame))
  }

  function handleFrame(frame: Int16Array | null | undefined, meta: ObservedFrameMeta): void {
    if (!frame) return
    diagnostics.recordOutput(frame, meta)
    if (options.isStableUplinkActive()) queueFrame(frame, meta)
    else sendOrHold(frame)
    // Last: live sound does not wait for its copy.
    options.pushToRecording(frame)
  }

  /** Whoever was not to be heard, or not yet, leaves nothing behind that could go out later. */
  function followGate(gate: SpeechGate): void {
    socket.setAudioGate(gate)
    if (gate === 'open') {
      queue.notifyTransportAvailable()
      drain.flushDrainAudioBufferQueue()
    }
    if (FRAME_FATES[gate] !== 'drop') return
    drain.clearDrainAudioBufferQueue()
    queue.clear()
    queuedAudioMs = 0
  }
  const stopFollowing = watch(speechGate, followGate)

  return {
    handleFrame,
    /** Before a pause or an end is sent: what was said until then still leaves, if it is short. */
    flushShort: queue.flushShort,
    beginEvidence(taskId: number | string): void {
      evidenceOwner = {
        task: taskId,
        connection: String(socket.clientConnectionId.value ?? ''),
        owner: 'renderer',
      }
      queue.beginEvidence()
    },
    dispose(): void {
      stopFollowing()
      queue.dispose()
    },
  }
}

/**
 * The way of each captured frame: always into the local recording, and while the task runs to the
 * service, through the paced queue or straight on the socket. While the connection is being replaced
 * the sound waits. With the worker in charge no frame comes by here at all.
 */
import type { Ref } from 'vue'
import type { UplinkEvidence } from '../../uplink/evidence'
import type { UplinkHealthState } from '../../uplink/health'
import { createRuntimeAudioUplinkQueue } from '../../uplink/pageQueue'
import type { UplinkDrop } from '../../uplink/queue'
import type { AudioDiagnosticsReporter } from '../../observation/audioDiagnostics'
import type { AudioObservation } from '../../observation/audioObservation'
import type { ObservedFrameMeta } from '../../observation/frameStats'
import type { TaskId, TaskStatus } from '../types'
import { createDrainAudioBuffer } from './drainBuffer'

export interface UplinkSocket {
  readonly isConnected: Readonly<Ref<boolean>>
  readonly clientConnectionId: Readonly<Ref<string | null>>
  sendBinary(frame: ArrayBuffer): boolean
  getBufferedAmount(): number
  getUplinkDiagnosticState(): object
  clearWorkerAudioUplink(): void
  shutWorkerAudioUplink(): void
  setWorkerSoundLossListener(listener: (audioMs: number) => void): void
}

/** The task and the connection that a piece of evidence is about. */
export interface EvidenceOwner {
  task: TaskId
  connection: string
  owner: 'renderer'
}

export interface AudioUplinkOptions {
  socket: UplinkSocket
  taskStatus: Readonly<Ref<TaskStatus>>
  currentTaskId: Readonly<Ref<TaskId | null>>
  isStableUplinkActive(): boolean
  /** The connection is being replaced without the user; sound waits meanwhile. */
  isReconnecting(): boolean
  /** Sound was given up unsent, here or in the worker. */
  onSoundLost(audioMs: number): void
  observation: AudioObservation
  diagnostics: AudioDiagnosticsReporter
  pushToRecording(frame: Int16Array): void
  onHealthChange(state: UplinkHealthState): void
  keepsUplinkEvidence: boolean
  reportEvidence(evidence: UplinkEvidence, owner: EvidenceOwner): void
  reportDrop(drop: UplinkDrop): void
}

/** Exactly the frame's bytes; the capture may use the rest of its buffer for something else. */
function bytesOf(frame: Int16Array): ArrayBuffer {
  const { buffer, byteOffset, byteLength } = frame
  if (buffer instanceof ArrayBuffer && byteLength === buffer.byteLength) return buffer
  return copyOf(frame, byteOffset, byteLength)
}

function copyOf(
  frame: Int16Array,
  byteOffset = frame.byteOffset,
  byteLength = frame.byteLength,
): ArrayBuffer {
  const copy = new Uint8Array(byteLength)
  copy.set(new Uint8Array(frame.buffer, byteOffset, byteLength))
  return copy.buffer
}

export function createAudioUplink(options: AudioUplinkOptions) {
  const { socket, taskStatus, observation, diagnostics } = options
  let queuedAudioMs = 0
  let lastFrame: object = {}
  let evidenceOwner: EvidenceOwner | null = null

  function sendAudioFrame(frame: ArrayBuffer): boolean {
    const sent = socket.sendBinary(frame)
    diagnostics.recordTransportSend(frame, sent)
    return sent
  }

  function reportEvidence(evidence: UplinkEvidence): void {
    if (evidenceOwner?.task !== options.currentTaskId.value) return
    if (evidenceOwner?.connection !== String(socket.clientConnectionId.value ?? '')) return
    options.reportEvidence(evidence, evidenceOwner)
  }

  const queue = createRuntimeAudioUplinkQueue({
    onHealthChange: options.onHealthChange,
    onEvidence: options.keepsUplinkEvidence ? reportEvidence : undefined,
    diagnosticTransport: () => ({
      ...socket.getUplinkDiagnosticState(),
      status: taskStatus.value,
      ...lastFrame,
    }),
    transport: {
      isConnected: () => socket.isConnected.value && taskStatus.value === 'running',
      bufferedAmount: () => socket.getBufferedAmount(),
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
      options.reportDrop(drop)
      options.onSoundLost(drop.droppedAudioMs)
    },
    onDiscard: options.onSoundLost,
  })
  const drain = createDrainAudioBuffer(sendAudioFrame, options.onSoundLost)
  socket.setWorkerSoundLossListener(options.onSoundLost)

  const isAwaitingConnection = (): boolean => taskStatus.value === 'resuming' || options.isReconnecting()

  function queueFrame(frame: Int16Array, meta: ObservedFrameMeta): void {
    if (taskStatus.value !== 'running' && !isAwaitingConnection()) return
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
    if (taskStatus.value === 'running' && socket.isConnected.value) sendAudioFrame(bytesOf(frame))
    else if (isAwaitingConnection()) drain.bufferDrainAudioChunk(copyOf(frame))
  }

  function handleFrame(frame: Int16Array | null | undefined, meta: ObservedFrameMeta): void {
    if (!frame) return
    diagnostics.recordOutput(frame, meta)
    if (options.isStableUplinkActive()) queueFrame(frame, meta)
    else sendOrHold(frame)
    // Last: live sound does not wait for its copy.
    options.pushToRecording(frame)
  }

  /** Forgets sound that has not left yet, here and in the worker. */
  function clearQueues(): void {
    queue.clear()
    socket.clearWorkerAudioUplink()
    queuedAudioMs = 0
  }

  /** Also what waits for the end of a reconnection. */
  function clearAll(): void {
    drain.clearDrainAudioBufferQueue()
    clearQueues()
  }

  return {
    handleFrame,
    sendAudioFrame,
    clearQueues,
    clearAll,
    /** The worker takes its frames past the page, so it has to be told to take no more. */
    shut(): void {
      clearAll()
      socket.shutWorkerAudioUplink()
    },
    /** The task runs again: what waited may leave. */
    release(): void {
      queue.notifyTransportAvailable()
      drain.flushDrainAudioBufferQueue()
    },
    beginEvidence(taskId: TaskId): void {
      evidenceOwner = {
        task: taskId,
        connection: String(socket.clientConnectionId.value ?? ''),
        owner: 'renderer',
      }
      queue.beginEvidence()
    },
    dispose: () => queue.dispose(),
  }
}

export type AudioUplink = ReturnType<typeof createAudioUplink>

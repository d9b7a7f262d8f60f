/**
 * One stretch of a task: from a start or resume to the next pause or end. On the desktop its sound waits in the
 * page whenever the shell can't take it, and goes on in a new recording as soon as one can be begun.
 */
import { withinTime } from '@shared/util/time'
import type { Timers } from '@shared/util/timers'
import { errorMentions, NO_DIAGNOSTIC, warnOnly } from '../bridge/log'
import { createPcmQueue, type PendingBytes } from './pcmQueue'
import {
  IO_TIMEOUT_MS,
  openRecording,
  type RecordingOptions,
  type SessionEnd,
  WAIT_TIMEOUT,
} from './recording'

const BATCH_INTERVAL_MS = 500
const RETRY_MS = 5000
/** How long an append that is late may still arrive before its sound counts as lost. */
const ARRIVAL_MS = 30_000
const KNOWN_STOP_REASON = /^(recording_[a-z_]+|RECORDING_LOW_SPACE)(:[\w:-]+)?$/

/** Starts a copy of the task's frames. The stop resolves when the last of them has been handed over. */
export type PcmSource = (
  onFrame: (frame: Int16Array) => void,
  onError: (error: unknown) => void,
) => () => Promise<void>

interface SessionOptions extends RecordingOptions {
  previous: SessionEnd
  pending: PendingBytes
  timers: Timers
  startCopy: PcmSource
  /** Sound of this stretch is lost. Called once at most. */
  onLoss(error?: unknown): void
  /** The shell is told with the next sound: at the end of the task the page may be gone. */
  isIncomplete(): boolean
  /** True while nothing can be saved for want of space. */
  onDiskFull(isFull: boolean): void
}

export function openCaptureSession(options: SessionOptions) {
  const { bridge, log, timers } = options
  let isEnding = false
  let isLeaving = false
  let hasLost = false
  let isDiskFull = false
  let stopCopy: (() => Promise<void>) | undefined
  let stopBatches: (() => void) | undefined
  let endPause: (() => void) | undefined

  const queue = createPcmQueue({ pending: options.pending, append, onOverflow: lose })
  let recording = open(options.previous)
  const stopListening = bridge.onStopped((stopped, reason) => void onStopped(stopped, reason))
  if (!bridge.nativeCapture) startStreaming()

  function lose(error?: unknown): void {
    if (hasLost) return
    hasLost = true
    options.onLoss(error)
  }

  function setDiskFull(isFull: boolean): void {
    if (isFull === isDiskFull) return
    isDiskFull = isFull
    options.onDiskFull(isFull)
  }

  function open(previous: SessionEnd): ReturnType<typeof openRecording> {
    const opened = openRecording(options, { previous, isEnding: () => isEnding, onFailure })
    void opened.handle.then((handle) => {
      if (handle) setDiskFull(false)
      else if (!opened.hasFailed()) stopStreaming()
    })
    return opened
  }

  function onFailure(cause?: unknown): void {
    const isForSpace = errorMentions(cause, 'RECORDING_LOW_SPACE')
    if (isForSpace && !isEnding) setDiskFull(true)
    // Whoever deletes a recording during its task has the rest of that task unrecorded.
    const isDeleted = errorMentions(cause, 'RECORDING_DELETED')
    const closed = recording.close()
    if (bridge.nativeCapture || isEnding || isDeleted) {
      const hadSound = stopStreaming()
      if (hadSound || isDeleted || (bridge.nativeCapture && !isForSpace)) lose(cause)
      return
    }
    const isDue = closed.then(pause)
    recording = open({ work: isDue, bounded: isDue })
  }

  /** An end of the stretch cuts it short: what waits has one more chance. */
  const pause = (): Promise<void> =>
    new Promise((resolve) => {
      endPause = resolve
      if (isEnding) resolve()
      else timers.after(RETRY_MS, resolve)
    })

  function startStreaming(): void {
    stopBatches = timers.every(BATCH_INTERVAL_MS, () => void queue.flush())
    startCopy()
  }

  function startCopy(): void {
    try {
      stopCopy = options.startCopy(push, (cause) => {
        lose(cause)
        stopCopy?.().catch(warnOnly('stopping the copy'))
        if (!isEnding) startCopy()
      })
    } catch (error) {
      lose(error)
    }
  }

  /** True when sound was waiting. */
  function stopStreaming(): boolean {
    stopBatches?.()
    stopCopy?.().catch(warnOnly('stopping the copy'))
    return queue.drop()
  }

  async function append(pcm: Uint8Array): Promise<void> {
    const late = new Error('The shell has not taken the sound in time')
    for (;;) {
      const current = recording
      const opened = await current.handle
      if (opened && !current.hasFailed()) {
        const sending = bridge.append(opened, pcm, options.isIncomplete())
        try {
          return await withinTime(IO_TIMEOUT_MS, sending, () => late)
        } catch (error) {
          current.fail(error)
          // It is on its way, and would be there twice.
          if (error === late) return void withinTime(ARRIVAL_MS, sending).catch(lose)
        }
      }
      if (current === recording) return
    }
  }

  async function onStopped(stopped: string, reason: string): Promise<void> {
    const current = recording
    if (stopped !== (await current.ownHandle()) || isEnding || current.hasFailed()) return
    log('capture', KNOWN_STOP_REASON.test(reason) ? `recording:capture:${reason}` : NO_DIAGNOSTIC)
    current.fail(new Error(reason))
  }

  function end(): SessionEnd {
    isEnding = true
    setDiskFull(false)
    endPause?.()
    stopBatches?.()
    stopListening()
    const work = Promise.resolve(stopCopy?.())
      .catch(lose)
      .then(queue.flush)
      .then(() => recording.close())
    const bounded = withinTime(IO_TIMEOUT_MS, work).catch(() => log('finish', WAIT_TIMEOUT))
    return { work, bounded }
  }

  /** A page that was asleep may have missed the phone's stop event. */
  async function reconcile(): Promise<void> {
    const operation = options.metadata.operationId
    if (!operation || recording.hasFailed()) return
    const reason = await bridge.captureError?.(operation).catch(warnOnly('asking for the capture error'))
    if (reason && !isEnding) recording.fail(new Error(reason))
  }

  function push(frame: Int16Array): void {
    if (bridge.nativeCapture) return
    queue.accept(frame)
    if (isLeaving) void queue.flush()
  }

  /** The page may be gone at any moment, so nothing waits for a batch any more. */
  function hurry(): void {
    isLeaving = true
    void queue.flush()
  }

  return { push, end, hurry, reconcile }
}

export type RecordingCaptureSession = ReturnType<typeof openCaptureSession>

/**
 * One stretch of a task: from a start or resume to the next pause or end. On the desktop its sound waits in the
 * page whenever the shell can't take it, and goes on in a new recording as soon as one can be begun.
 */
import { withinTime } from '@shared/util/time'
import type { Timers } from '@shared/util/timers'
import { NO_DIAGNOSTIC, warnOnly } from '../bridge/log'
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
  /** Called once at most. */
  onFailure(error?: unknown): void
}

export function openCaptureSession(options: SessionOptions) {
  const { bridge, log, timers } = options
  let isEnding = false
  let isLeaving = false
  let wasTold = false
  let stopCopy: (() => Promise<void>) | undefined
  let stopBatches: (() => void) | undefined
  let endPause: (() => void) | undefined

  const queue = createPcmQueue({ pending: options.pending, append, onOverflow: tell })
  let recording = open(options.previous)
  const stopListening = bridge.onStopped((stopped, reason) => void onStopped(stopped, reason))
  if (!bridge.nativeCapture) startStreaming()

  function tell(error?: unknown): void {
    if (wasTold) return
    wasTold = true
    options.onFailure(error)
  }

  function open(previous: SessionEnd): ReturnType<typeof openRecording> {
    const opened = openRecording(options, { previous, isEnding: () => isEnding, onFailure })
    void opened.handle.then((handle) => {
      if (!handle && !opened.hasFailed()) stopStreaming()
    })
    return opened
  }

  function onFailure(cause?: unknown): void {
    tell(cause)
    const closed = recording.close()
    if (bridge.nativeCapture || isEnding) return stopStreaming()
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
        tell(cause)
        stopCopy?.().catch(warnOnly('stopping the copy'))
        if (!isEnding) startCopy()
      })
    } catch (error) {
      tell(error)
    }
  }

  function stopStreaming(): void {
    stopBatches?.()
    stopCopy?.().catch(warnOnly('stopping the copy'))
    queue.drop()
  }

  async function append(pcm: Uint8Array): Promise<void> {
    const late = new Error('The shell has not taken the sound in time')
    for (;;) {
      const current = recording
      const opened = await current.handle
      if (opened && !current.hasFailed()) {
        try {
          return await withinTime(IO_TIMEOUT_MS, bridge.append(opened, pcm), () => late)
        } catch (error) {
          current.fail(error)
          // It is on its way, and would be there twice.
          if (error === late) return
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
    endPause?.()
    stopBatches?.()
    stopListening()
    const work = Promise.resolve(stopCopy?.())
      .catch(tell)
      .then(queue.flush)
      .then(() => recording.close())
    const bounded = withinTime(IO_TIMEOUT_MS, work).catch((error: unknown) => {
      log('finish', WAIT_TIMEOUT)
      tell(error)
    })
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

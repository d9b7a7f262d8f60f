/** One stretch of a task in its recording: from a start or resume to the next pause or end. */
import type { RecordingScope } from '@shared/desktop/recordings'
import type { CaptureMetadata } from '@shared/phoneRecordings'
import { withinTime } from '@shared/util/time'
import type { Timers } from '@shared/util/timers'
import { errorMentions, NO_DIAGNOSTIC, warnOnly } from '../bridge/log'
import type { RecordingStorageBridge } from '../bridge/types'
import { createPcmQueue, type PendingBytes } from './pcmQueue'

export const IO_TIMEOUT_MS = 5000
const BATCH_INTERVAL_MS = 500
const WAIT_TIMEOUT = 'recording:client:wait_timeout'
const KNOWN_STOP_REASON = /^(recording_[a-z_]+|RECORDING_LOW_SPACE)(:[\w:-]+)?$/

/** Starts a copy of the task's frames. The stop resolves when the last of them has been handed over. */
export type PcmSource = (
  onFrame: (frame: Int16Array) => void,
  onError: (error: unknown) => void,
) => () => Promise<void>

export interface SessionEnd {
  /** Settles when the recording is closed, however long that takes. */
  work: Promise<void>
  /** The same, but within the time limit. Neither rejects. */
  bounded: Promise<void>
}

interface SessionOptions {
  bridge: RecordingStorageBridge
  scope: RecordingScope
  taskId: number
  /** With an `operationId` where the phone names its captures. */
  metadata: CaptureMetadata
  previous: SessionEnd
  pending: PendingBytes
  timers: Timers
  startCopy: PcmSource
  log(operation: string, code: string): void
  /** Called once at most. */
  onFailure(error?: unknown): void
  onLibraryChanged(): void
}

export function openCaptureSession(options: SessionOptions) {
  const { bridge, metadata, previous, log } = options
  const operation = metadata.operationId
  let hasFailed = false
  let isEnding = false
  let closing: Promise<void> | undefined
  let stopCopy: (() => Promise<void>) | undefined
  let stopBatches: (() => void) | undefined

  const queue = createPcmQueue({ pending: options.pending, append, onFailure: fail })
  const ownership = previous.work.then(begin)
  const handle = previous.bounded.then(awaitHandle)
  const ownHandle = async (): Promise<string | null> => operation ?? ownership
  const stopListening = bridge.onStopped((stopped, reason) => void onStopped(stopped, reason))
  if (!bridge.nativeCapture) startStreaming()

  function startStreaming(): void {
    stopBatches = options.timers.every(BATCH_INTERVAL_MS, () => void queue.flush())
    try {
      stopCopy = options.startCopy(queue.accept, fail)
    } catch (error) {
      fail(error)
    }
  }

  function stopStreaming(): void {
    stopBatches?.()
    stopCopy?.().catch(warnOnly('stopping the copy'))
    queue.drop()
  }

  async function begin(): Promise<string | null> {
    // The page's sound waits in the queue, but a phone would record whatever is said now.
    const isWithdrawn = (): boolean => operation !== undefined && isEnding
    if (hasFailed || isWithdrawn()) return null
    try {
      const opened = await bridge.begin(options.scope, options.taskId, metadata)
      if (opened) options.onLibraryChanged()
      return opened
    } catch (error) {
      if (!(isWithdrawn() && errorMentions(error, 'recording_cancelled'))) fail(error)
      return null
    }
  }

  async function awaitHandle(): Promise<string | null> {
    try {
      const opened = await withinTime(IO_TIMEOUT_MS, ownership)
      if (!opened) stopStreaming()
      return opened
    } catch (error) {
      log('begin', WAIT_TIMEOUT)
      fail(error)
      return null
    }
  }

  async function append(pcm: Uint8Array): Promise<void> {
    const opened = await handle
    if (opened && !hasFailed) await withinTime(IO_TIMEOUT_MS, bridge.append(opened, pcm))
  }

  async function onStopped(stopped: string, reason: string): Promise<void> {
    if (stopped !== (await ownHandle()) || isEnding || hasFailed) return
    log('capture', KNOWN_STOP_REASON.test(reason) ? `recording:capture:${reason}` : NO_DIAGNOSTIC)
    fail(new Error(reason))
  }

  /** The recording keeps what it has. One whose handle is still on its way is closed when that arrives. */
  function fail(error?: unknown): void {
    if (hasFailed) return
    hasFailed = true
    stopStreaming()
    options.onFailure(error)
    void close()
  }

  async function closeRecording(): Promise<void> {
    await queue.flush()
    const opened = await ownHandle()
    if (!opened) return
    await bridge.finish(opened).catch(fail)
    options.onLibraryChanged()
  }

  function close(): Promise<void> {
    closing ??= closeRecording()
    return closing
  }

  function end(): SessionEnd {
    isEnding = true
    stopBatches?.()
    stopListening()
    const work = Promise.resolve(stopCopy?.()).catch(fail).then(close)
    const bounded = withinTime(IO_TIMEOUT_MS, work).catch((error: unknown) => {
      log('finish', WAIT_TIMEOUT)
      fail(error)
    })
    return { work, bounded }
  }

  /** A page that was asleep may have missed the phone's stop event. */
  async function reconcile(): Promise<void> {
    if (!operation || hasFailed) return
    const reason = await bridge.captureError?.(operation).catch(warnOnly('asking for the capture error'))
    if (reason && !isEnding) fail(new Error(reason))
  }

  function push(frame: Int16Array): void {
    if (!bridge.nativeCapture) queue.accept(frame)
  }

  return { push, end, reconcile }
}

export type RecordingCaptureSession = ReturnType<typeof openCaptureSession>

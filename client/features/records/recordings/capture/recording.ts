/** One recording of the shell, from its begin to its finish. */
import type { RecordingScope } from '@shared/desktop/recordings'
import type { CaptureMetadata } from '@shared/phoneRecordings'
import { withinTime } from '@shared/util/time'
import { errorMentions } from '../bridge/log'
import type { RecordingStorageBridge } from '../bridge/types'

export const IO_TIMEOUT_MS = 5000
export const WAIT_TIMEOUT = 'recording:client:wait_timeout'

export interface SessionEnd {
  /** Settles when the recording is closed, however long that takes. */
  work: Promise<void>
  /** The same, but within the time limit. Neither rejects. */
  bounded: Promise<void>
}

export interface RecordingOptions {
  bridge: RecordingStorageBridge
  scope: RecordingScope
  taskId: number
  /** With an `operationId` where the phone names its captures. */
  metadata: CaptureMetadata
  log(operation: string, code: string): void
  onLibraryChanged(): void
}

interface Owner {
  previous: SessionEnd
  /** The stretch that it records is over. */
  isEnding(): boolean
  /** Called once at most. */
  onFailure(error?: unknown): void
}

export function openRecording(options: RecordingOptions, { previous, isEnding, onFailure }: Owner) {
  const { bridge, metadata, log, onLibraryChanged } = options
  const operation = metadata.operationId
  let hasFailed = false
  let closing: Promise<void> | undefined
  const ownership = previous.work.then(begin)
  /** Null: the library doesn't want the task, or the recording has failed. */
  const handle = previous.bounded.then(awaitHandle)
  const ownHandle = async (): Promise<string | null> => operation ?? ownership

  function fail(error?: unknown): void {
    if (hasFailed) return
    hasFailed = true
    onFailure(error)
  }

  async function begin(): Promise<string | null> {
    // The page's sound waits in the queue, but a phone would record whatever is said now.
    const isWithdrawn = (): boolean => operation !== undefined && isEnding()
    if (hasFailed || isWithdrawn()) return null
    try {
      const opened = await bridge.begin(options.scope, options.taskId, metadata)
      if (opened) onLibraryChanged()
      return opened
    } catch (error) {
      if (!(isWithdrawn() && errorMentions(error, 'recording_cancelled'))) fail(error)
      return null
    }
  }

  async function awaitHandle(): Promise<string | null> {
    try {
      return await withinTime(IO_TIMEOUT_MS, ownership)
    } catch (error) {
      log('begin', WAIT_TIMEOUT)
      fail(error)
      return null
    }
  }

  async function finish(): Promise<void> {
    const opened = await ownHandle()
    if (!opened) return
    await bridge.finish(opened).catch(fail)
    onLibraryChanged()
  }

  return {
    handle,
    ownHandle,
    fail,
    hasFailed: () => hasFailed,
    /** It keeps what it has. One whose handle is still on its way is closed when that arrives. */
    close: (): Promise<void> => (closing ??= finish()),
  }
}

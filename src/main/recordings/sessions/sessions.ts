/** The open recordings of all windows. All their work runs in one chain, in the order it was asked for. */
import { randomUUID } from 'node:crypto'
import { types } from 'node:util'
import type { RecordingStopReason } from '@shared/desktop/recordings'
import {
  RECORDING_MAX_CHUNK_BYTES,
  RECORDING_LOW_SPACE,
  RECORDING_QUEUE_LIMIT_BYTES,
  RECORDING_WRITE_FAILED,
} from '@shared/recordingStorage'
import { fieldsOf } from '@shared/util/record'
import { createChain } from '../chains'
import { createIndexRecord } from '../disk/indexRecord'
import { isServiceId } from '../disk/layout'
import { WAV_DATA_LIMIT_BYTES } from '../disk/wav'
import { isCausedBy, logFailure, RecordingError } from '../errors'
import type { Library } from '../library/library'
import { decideToRecord, findTaskRecording } from './admission'
import { WavWriter } from './wavWriter'

export const CHECKPOINT_INTERVAL_MS = 10_000
/**
 * Space that must stay free on the disk, in bytes. It is checked before a session opens and again
 * at every checkpoint; exactly this much is still enough.
 */
const RESERVE_BYTES = 1_000_000_000

export interface SessionOptions {
  library(scope: unknown): Promise<Library>
  freeBytes(directory: string): Promise<number>
  /**
   * Called after every end of a session, also when closing its file has failed.
   */
  onFinished(library: Library, id: string): void
  onStopped?(owner: number, handle: string, reason: RecordingStopReason): void
}

interface Session {
  handle: string
  owner: number
  writer: WavWriter
  cancelTimer(): void
}

/** A copy: the caller may use its buffer again while the chunk waits. */
function copyOfChunk(pcm: unknown): Uint8Array {
  // An ArrayBuffer gets a view here, which still shares the caller's memory; the copy is made only
  // on return. A Buffer is a Uint8Array and needs no view.
  const bytes = types.isArrayBuffer(pcm) ? new Uint8Array(pcm) : pcm
  if (
    !types.isUint8Array(bytes) ||
    !bytes.length ||
    bytes.length % 2 ||
    bytes.length > RECORDING_MAX_CHUNK_BYTES
  ) {
    throw new RecordingError('Invalid PCM')
  }
  return new Uint8Array(bytes)
}

/**
 * Each open session has one writer and one checkpoint timer, and a window has at most one session.
 * Opening, writing and ending go through the chain, so they never overlap. Only the checkpoint
 * itself runs outside it, and it comes back into the chain to stop a session that failed. A handle
 * is in sessions while it is open, and after a failed checkpoint in stopped until its window
 * begins again.
 */
export class RecordingSessions {
  private readonly serial = createChain()
  private readonly sessions = new Map<unknown, Session>()
  /** Sessions that a checkpoint has ended; their handles fail with its cause. */
  private readonly stopped = new Map<unknown, { owner: number; error: unknown }>()
  /**
   * The bytes of all chunks, from any window, that wait in the chain or are being written.
   */
  private queuedBytes = 0

  constructor(private readonly options: SessionOptions) {}

  /** Gives the session's handle, or null when the task is not recorded. */
  begin(scope: unknown, taskId: unknown, owner: number, metadata?: unknown): Promise<string | null> {
    return this.serial(async () => {
      if (!isServiceId(taskId)) throw new RecordingError('Invalid task')
      // Checked inside the chain, so two begin calls of one window cannot both pass before either
      // has opened its session.
      if (this.hasOwner(owner)) throw new RecordingError('Recording already active')
      const library = await this.options.library(scope)
      // The window starts anew, so the causes kept for its old handles are dropped. Deleting from
      // a Map while looping over it is allowed.
      for (const [handle, stop] of this.stopped) if (stop.owner === owner) this.stopped.delete(handle)

      const resuming = Boolean(fieldsOf(metadata).resuming)
      const found = await findTaskRecording(library, taskId)
      // A task that already has a recording goes on with it and is not asked for a decision. Only
      // a new one depends on auto-save.
      if (!found && !(await decideToRecord(library, taskId, resuming))) return null
      // Comes before the row is kept, so a full disk leaves no empty recording behind.
      await this.expectSpace(library)
      const row = found ?? createIndexRecord(taskId, metadata)
      if (row.bytes >= WAV_DATA_LIMIT_BYTES) throw new RecordingError('RECORDING_SIZE_LIMIT')
      // Must come before the writer opens, which is given only the library and the id of the row.
      if (!found) await library.keep(row)

      const writer = await WavWriter.open(library, row.id)
      const handle = randomUUID()
      const timer = setInterval(() => void this.checkpoint(handle), CHECKPOINT_INTERVAL_MS)
      // A timer that waits must not keep the process alive.
      timer.unref()
      this.sessions.set(handle, { handle, owner, writer, cancelTimer: () => clearInterval(timer) })
      // Cleared only here, once everything has opened; a begin that fails earlier leaves an older
      // error visible.
      library.hasError = false
      return handle
    })
  }

  /** A flood of chunks fails at once, before it can fill the memory. */
  async append(handle: unknown, pcm: unknown, owner: number, isIncomplete = false): Promise<void> {
    const chunk = copyOfChunk(pcm)
    if (this.queuedBytes + chunk.length > RECORDING_QUEUE_LIMIT_BYTES) {
      throw new RecordingError('Recording queue full')
    }
    // Counted before the first await, so chunks that arrive together see each other. The finally
    // block takes the same amount off, also when the write fails.
    this.queuedBytes += chunk.length
    try {
      await this.serial(() => {
        // Looked up when the chunk's turn comes: one that was sent before finish still finds its
        // session, one sent after it fails.
        const { writer } = this.session(handle, owner)
        // Only ever set, so a later chunk without the flag does not undo it.
        if (isIncomplete) writer.row.incomplete = true
        return writer.write(chunk)
      })
    } finally {
      this.queuedBytes -= chunk.length
    }
  }

  finish(handle: unknown, owner: number): Promise<void> {
    return this.serial(() => this.end(this.session(handle, owner)))
  }

  /** Without an owner, the sessions of all. It never fails: the library's error flag tells of a failure. */
  finishOwner(owner?: number): Promise<void> {
    return this.serial(async () => {
      // Copied into a list first, because end removes sessions from the map.
      const owned = [...this.sessions.values()].filter((one) => owner === undefined || one.owner === owner)
      // One file that cannot be closed must not keep the others from being finished.
      await Promise.allSettled(owned.map((session) => this.end(session)))
    })
  }

  hasOwner(owner: number): boolean {
    return [...this.sessions.values()].some((session) => session.owner === owner)
  }

  /** True once for a recording, however often its task is resumed. */
  takeStartNotice(handle: unknown, owner: number): Promise<boolean> {
    return this.serial(async () => {
      const { library, row, failed } = this.session(handle, owner).writer
      if (failed !== null || row.startNoticeShown) return false
      row.startNoticeShown = true
      // Kept before the answer, so the notice is not repeated after a restart.
      await library.keep(row)
      return true
    })
  }

  private session(handle: unknown, owner: number): Session {
    const session = this.sessions.get(handle)
    if (session?.owner === owner) return session
    const stop = this.stopped.get(handle)
    // The window that owned a stopped session hears why it stopped. For any other window the
    // handle is simply invalid.
    throw stop?.owner === owner ? stop.error : new RecordingError('Invalid recording handle')
  }

  async isDiskFull({ directory }: Library): Promise<boolean> {
    const freeBytes = await this.options.freeBytes(directory).catch((error: unknown) => {
      logFailure('The free space is not known')(error)
      // Space that cannot be measured counts as enough, so a failed query does not stop a
      // recording.
      return Infinity
    })
    return freeBytes < RESERVE_BYTES
  }

  private async expectSpace(library: Library): Promise<void> {
    if (await this.isDiskFull(library)) throw new RecordingError(RECORDING_LOW_SPACE)
  }

  /** Runs beside the chain: a slow disk must not hold up the sound that comes meanwhile. */
  private async checkpoint(handle: string): Promise<void> {
    const writer = this.sessions.get(handle)?.writer
    // The session may have ended or failed since the timer was set off.
    if (!writer || writer.failed !== null) return
    try {
      await this.expectSpace(writer.library)
      await writer.checkpoint()
    } catch (error) {
      // Stopping waits its turn, so it cannot close the file in the middle of a write.
      await this.serial(() => this.stop(handle, error))
    }
  }

  private async stop(handle: string, error: unknown): Promise<void> {
    const session = this.sessions.get(handle)
    // Checked again, because before this turn came the session may have been finished, or stopped
    // by an earlier checkpoint.
    if (!session || session.writer.failed !== null) return
    const { owner, writer } = session
    writer.fail(error)
    // Entered before end removes the session, so a chunk that is already waiting fails with this
    // cause and not as an invalid handle.
    this.stopped.set(handle, { owner, error })
    await this.end(session).catch(() => undefined) // the first failure is the one to tell
    const reason = isCausedBy(error, RECORDING_LOW_SPACE) ? RECORDING_LOW_SPACE : RECORDING_WRITE_FAILED
    // Told last, when the file is closed and the window may begin again.
    this.options.onStopped?.(owner, handle, reason)
  }

  private async end({ handle, writer, cancelTimer }: Session): Promise<void> {
    cancelTimer()
    try {
      // Even if this fails, the session must go. Otherwise its window would keep counting as an
      // owner, and each later begin would be refused as already active.
      await writer.close()
    } finally {
      this.sessions.delete(handle)
      this.options.onFinished(writer.library, writer.row.id)
    }
  }
}

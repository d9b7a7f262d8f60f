/**
 * The local recordings of all users, and what can be done with them. It knows no window. What its callers
 * give comes from a page, and is checked here.
 */
import { randomUUID } from 'node:crypto'
import type { RecordingLibraryInfo } from '@shared/desktop/recordings'
import { WAV_HEADER_BYTES } from '@shared/util/wav'
import { createArchiver } from './archive/archiver'
import type { RecordingHelper } from './archive/helper'
import { writeM4aFile } from './archive/m4aFile'
import { ArchiveQueue } from './archive/queue'
import { waitUnlessAborted } from './chains'
import { freeBytesAt, safeStat } from './disk/files'
import { isWav, titleOf } from './disk/indexRecord'
import { isCount, isRecordingId, isServiceId, recordingScopeKey } from './disk/layout'
import { logFailure, RecordingError } from './errors'
import { clear, type DeleteProgress, deleteRecordings } from './library/deletion'
import { info, listWithStatus } from './library/listing'
import { createLibraryCache } from './library/loading'
import { openAudio, type OpenedRecording, readPeaks } from './playback/openAudio'
import { markTaskEnded } from './sessions/admission'
import { RecordingSessions, type SessionOptions } from './sessions/sessions'

export interface StorageOptions extends Partial<Pick<SessionOptions, 'onStopped' | 'freeBytes'>> {
  helper: RecordingHelper
  /** The name of the service's stage; asked at every use. */
  environment(): string
}

export type RecordingStorage = ReturnType<typeof createRecordingStorage>

export function createRecordingStorage(root: string, options: StorageOptions) {
  const { helper, environment, onStopped, freeBytes = freeBytesAt } = options
  // Archiving and the exports that have to encode a WAV share this one queue, so writeExport must
  // use the same instance as the archiver.
  const archiveQueue = new ArchiveQueue()
  const archiver = createArchiver(archiveQueue)
  const libraryOfKey = createLibraryCache(root, helper)
  // The environment is read at each call, so when it changes, the next call works on the library
  // of the new stage without a restart.
  const scopeKey = (scope: unknown): string => recordingScopeKey(scope, environment())
  const libraryOf = async (scope: unknown) => libraryOfKey(scopeKey(scope))

  /** Finds a recording; one whose archiving was cut short is repaired first. */
  async function entry(scope: unknown, id: unknown, reconcile = true, signal?: AbortSignal) {
    if (!isRecordingId(id)) throw new RecordingError('Invalid recording id')
    const library = await libraryOf(scope)
    // There may be nothing to wait for, and with reconcile false the archiver isn't even asked.
    // The signal reaches only the wait: the repair itself isn't told of an abort.
    const repair = reconcile && archiver.reconcileArchive(library, id, true)
    if (repair) await waitUnlessAborted(repair, signal)
    // Looked up only after the wait, because the row may have been changed or removed meanwhile.
    const row = library.current(id)
    if (!row) throw new RecordingError('Recording unavailable')
    return { library, row }
  }

  const sessions = new RecordingSessions({
    library: libraryOf,
    freeBytes,
    onStopped,
    // Not awaited, so that the end of a session doesn't take as long as the encoding of its sound.
    onFinished: (library, id) => void archiver.scheduleArchive(library, id),
  })

  return {
    scopeKey,
    sessions,

    folder: async (scope: unknown) => (await libraryOf(scope)).directory,
    async info(scope: unknown): Promise<RecordingLibraryInfo> {
      const library = await libraryOf(scope)
      // The flag is added to the answer only when it is true.
      const [found, isDiskFull] = await Promise.all([info(library), sessions.isDiskFull(library)])
      return isDiskFull ? { ...found, isDiskFull } : found
    },
    list: async (scope: unknown) => (await listWithStatus(await libraryOf(scope), archiver, false)).rows,
    listWithStatus: async (scope: unknown, retryInvalid = false) =>
      listWithStatus(await libraryOf(scope), archiver, retryInvalid),

    async setAutoSave(scope: unknown, enabled: unknown): Promise<boolean> {
      // Checked by type and not by truthiness: a string such as 'false' would otherwise be stored
      // as the setting.
      if (typeof enabled !== 'boolean') throw new RecordingError('Invalid recording preference')
      await (await libraryOf(scope)).changePreferences((stored) => void (stored.autoSaveEnabled = enabled))
      return enabled
    },

    async markTaskEnded(scope: unknown, taskId: unknown, isIncomplete?: unknown): Promise<void> {
      const library = await libraryOf(scope)
      // A task id of the wrong form is passed over without an error, and nothing is archived
      // unless a recording's id comes back. Only a literal true counts as incomplete.
      const id = isServiceId(taskId) && (await markTaskEnded(library, taskId, isIncomplete === true))
      if (id) void archiver.scheduleArchive(library, id)
    },

    async updateTitle(scope: unknown, id: unknown, title: unknown, final: unknown): Promise<void> {
      // Without reconcile, since a new title doesn't touch the sound and needn't wait for the
      // repair of an archive.
      const { library, row: found } = await entry(scope, id, false)
      await library.coordinate(found.id, async () => {
        // The recording may have been deleted between entry and its turn here, so it is looked up
        // anew. If it is gone, the title is dropped silently.
        const row = library.current(found.id)
        if (!row) return
        // Changed in place: an open session holds this very row.
        Object.assign(row, { title: titleOf(title), titleFinal: Boolean(final), titleCheckedAt: Date.now() })
        await library.save(row)
      })
    },

    async reveal(scope: unknown, id: unknown): Promise<string> {
      const { library, row } = await entry(scope, id)
      if (library.active(row.id)) throw new RecordingError('Recording active')
      // Rejects when the file is missing, so that the caller gets an error and not a path to
      // nothing.
      await safeStat(library.audioPath(row))
      return library.audioPath(row)
    },

    async openAudio(scope: unknown, id: unknown): Promise<OpenedRecording> {
      const { library, row } = await entry(scope, id)
      return openAudio(library, row.id)
    },

    async peaks(scope: unknown, id: unknown): Promise<number[]> {
      const { library, row } = await entry(scope, id)
      return readPeaks(library, row.id)
    },

    /**
     * A recording whose task has ended is archived first, so that its sound is encoded only once. Where that fails,
     * as on a full disk, the sound itself can still be written to another.
     */
    async openExport(scope: unknown, id: unknown, signal: AbortSignal): Promise<OpenedRecording> {
      const { library, row } = await entry(scope, id, true, signal)
      // An export that was already given up must not set off an archiving.
      signal.throwIfAborted()
      const archiving = archiver.scheduleArchive(library, row.id, true)
      // The catch would also swallow a rejection caused by an abort, which is why the signal is
      // asked again before the audio is opened.
      if (archiving) await waitUnlessAborted(archiving, signal).catch(logFailure('The WAV is exported'))
      signal.throwIfAborted()
      return openAudio(library, row.id)
    },

    writeExport({ frozen }: OpenedRecording, target: string, signal: AbortSignal): Promise<void> {
      // An archived file is read whole. From a WAV only the samples behind the header are taken,
      // and the archived flag tells writeM4aFile which of the two it gets.
      const archived = !isWav(frozen)
      const source = frozen.stream(archived ? 0 : WAV_HEADER_BYTES)
      const write = () => writeM4aFile(source, target, signal, { helper, libraryDirectory: root, archived })
      // Only a WAV takes a turn in the queue. The fresh id keeps two exports of the same recording
      // from going under one id.
      return archived ? write() : archiveQueue.run(randomUUID(), 'export', signal, write)
    },

    async deleteRecordings(scope: unknown, ids: unknown) {
      // `every` alone would pass over the holes of a list.
      if (!Array.isArray(ids) || !Array.from(ids).every(isRecordingId)) {
        throw new RecordingError('Invalid recording ids')
      }
      // An empty list passes the check above and comes through to here.
      return deleteRecordings(await libraryOf(scope), ids)
    },

    async deleteReviewed(scope: unknown, id: unknown, pcmBytes: unknown) {
      // The count is judged before the id, and both before the library is looked up, so bad input
      // never gets as far as the deletion.
      if (!isCount(pcmBytes)) throw new RecordingError('Invalid recording version')
      if (!isRecordingId(id)) throw new RecordingError('Invalid recording ids')
      return deleteRecordings(await libraryOf(scope), [id], { reviewedBytes: pcmBytes })
    },

    clear: async (scope: unknown, onProgress?: DeleteProgress) => clear(await libraryOf(scope), onProgress),
  }
}

/** Opens a recording's sound and its waveform for reading. */
import type { RecordingIndexEntry } from '@shared/desktop/recordings'
import { OPEN, openFile, safeStat, withFile } from '../disk/files'
import { type FrozenAudioReader, openFrozenAudioReader } from '../disk/frozenReader'
import { logFailure, nullWhenMissing, RecordingError } from '../errors'
import type { Library } from '../library/library'
import { rebuildPeaks } from '../library/recovery'

export interface OpenedRecording {
  row: RecordingIndexEntry
  frozen: FrozenAudioReader
  /** Until then the recording's files aren't deleted. It never fails, and may be called again. */
  close(): Promise<void>
}

export const openAudio = (library: Library, id: string): Promise<OpenedRecording> =>
  library.coordinate(id, async () => {
    // A copy, which keeps the fields as they were at the opening.
    const row = { ...library.expectResting(id) }
    if (row.empty) throw new RecordingError('Recording unavailable')
    const file = await openFile(library.audioPath(row), OPEN.read)
    // Only after the file is open, so that a failed opening leaves no reader behind for a deletion
    // to wait for.
    const endReading = library.readers.add(id)
    let closed: Promise<void> | undefined
    // The first call's promise is kept and given to later ones. A failed close is logged, and the
    // reading ends even so.
    const close = (): Promise<void> =>
      (closed ??= file.close().catch(logFailure('A recording did not close')).then(endReading))
    try {
      return { row, frozen: await openFrozenAudioReader(file, row.mimeType), close }
    } catch (error) {
      // The caller gets no close in this case, so the file and the reader are let go here.
      await close()
      throw error
    }
  })

export const readPeaks = (library: Library, id: string): Promise<number[]> =>
  library.coordinate(id, async () => {
    // Not a copy: rebuildPeaks may set pendingPeak on the library's own row.
    const row = library.expectResting(id)
    const path = library.path(id, '.peaks')
    const isKept = await safeStat(path).catch(nullWhenMissing)
    // Turns the bytes into plain numbers, from 0 to 255.
    return Array.from(
      await (isKept ? withFile(path, OPEN.read, (file) => file.readFile()) : rebuildPeaks(library, row)),
    )
  })

/**
 * The switch from WAV to M4A: first the M4A is published, then the record, and only then the WAV goes.
 * Wherever a crash falls, one of the two files is whole.
 */
import type { RecordingIndexEntry } from '@shared/desktop/recordings'
import { WAV_HEADER_BYTES } from '@shared/util/wav'
import { deleteFile, OPEN, safeStat, withFile } from '../disk/files'
import { openFrozenAudioReader } from '../disk/frozenReader'
import { asM4a, asWav, isWav, setLength } from '../disk/indexRecord'
import { readSoundLength } from '../disk/wav'
import { isMissing, messageOf, nullWhenMissing, RecordingError } from '../errors'
import type { Library } from '../library/library'
import { publishRecordingFile } from './helper'
import { writeM4aFile } from './m4aFile'

const SMALLEST_M4A_BYTES = 8

/** Returns at once: it is called from the recording's chain, and must itself wait for readers and that chain. */
export function releaseArchivedWav(library: Library, id: string): void {
  async function release(): Promise<void> {
    const row = library.current(id)
    if (!row || isWav(row)) return
    await safeStat(library.audioPath(row))
    await deleteFile(library.path(id, '.wav')).catch(nullWhenMissing)
  }
  library.readers
    .waitForReaders(id)
    .then(() => library.coordinate(id, release))
    .catch((error: unknown) => {
      library.retryCleanup.add(id)
      library.fail('An archived WAV could not be deleted', error)
    })
}

/** A record may be behind its sound. The peaks are made anew when somebody wants to see them. */
async function correctLength(library: Library, row: RecordingIndexEntry, bytes: number): Promise<void> {
  if (row.bytes === bytes) return
  setLength(row, bytes)
  await deleteFile(library.path(row.id, '.peaks')).catch(nullWhenMissing)
}

export function archive(library: Library, { id }: RecordingIndexEntry, signal: AbortSignal): Promise<void> {
  const { helper } = library
  const target = library.path(id, '.m4a')
  async function commit(temporary: string, bytes: number): Promise<void> {
    // The WAV is the only other copy, so the file is checked once more by a process that didn't write it.
    if (!(await helper.validate(temporary, bytes / 2, signal))) {
      throw new RecordingError('Recording sample count mismatch')
    }
    await library.coordinate(id, async () => {
      signal.throwIfAborted()
      const now = library.expectResting(id)
      if (!now.taskEndedAt || !isWav(now)) throw new RecordingError('Recording unavailable')
      await publishRecordingFile(helper, temporary, target)
      const archived: RecordingIndexEntry = { ...now, ...asM4a(id), transcode: 'done' }
      await correctLength(library, archived, bytes)
      await library.save(archived, { publish: true })
      releaseArchivedWav(library, id)
    })
  }

  return withFile(library.path(id, '.wav'), OPEN.read, async (file) => {
    // What the file holds is all there is, whatever the record says.
    const wav = await openFrozenAudioReader(file, 'audio/wav')
    await writeM4aFile(wav.stream(WAV_HEADER_BYTES), target, signal, {
      helper,
      archive: {
        temporary: library.path(id, '.partial.m4a'),
        commit: (temporary) => commit(temporary, wav.size - WAV_HEADER_BYTES),
      },
    })
  })
}

/** The length of the sound in the WAV; 0 when there is none that can be used. */
async function soundInWav(library: Library, id: string): Promise<number> {
  try {
    return await withFile(library.path(id, '.wav'), OPEN.read, readSoundLength)
  } catch (error) {
    if (isMissing(error) || messageOf(error).startsWith('Invalid WAV')) return 0
    throw error
  }
}

async function hasGoodM4a(library: Library, { id, bytes }: RecordingIndexEntry, signal: AbortSignal) {
  const path = library.path(id, '.m4a')
  const status = await safeStat(path).catch(nullWhenMissing)
  return (
    status !== null && status.size >= SMALLEST_M4A_BYTES && library.helper.validate(path, bytes / 2, signal)
  )
}

/** Decides between the two files of a recording whose archiving was cut short. */
export async function repairArchiveReference(
  library: Library,
  row: RecordingIndexEntry,
  signal: AbortSignal,
): Promise<void> {
  const { id } = row
  signal.throwIfAborted()
  const wavBytes = await soundInWav(library, id)
  const isWavWhole = wavBytes === row.bytes
  if (isWavWhole && isWav(row)) return
  const isM4aGood = await hasGoodM4a(library, row, signal)
  if (isM4aGood) await library.helper.sync(library.path(id, '.m4a'))
  else if (!isWavWhole && !(wavBytes && isWav(row))) throw new RecordingError('Recording unavailable')

  await library.coordinate(id, async () => {
    signal.throwIfAborted()
    const now = library.resting(id)
    if (now?.audioFile !== row.audioFile) return
    const audio = isM4aGood ? asM4a(id) : asWav(id)
    const transcode = isM4aGood ? 'done' : 'pending'
    const repaired: RecordingIndexEntry = { ...now, ...audio, transcode, missing: false }
    if (!isM4aGood) await correctLength(library, repaired, wavBytes)
    await library.save(repaired, { publish: true })
    if (isM4aGood) releaseArchivedWav(library, id)
  })
}

/**
 * The switch from WAV to M4A: first the M4A is published, then the record, and only then the WAV goes.
 * Wherever a crash falls, one of the two files is whole.
 */
import { rm } from 'node:fs/promises'
import type { RecordingIndexEntry } from '@shared/desktop/recordings'
import { WAV_HEADER_BYTES } from '@shared/util/wav'
import { OPEN, safeStat, withFile } from '../disk/files'
import { openFrozenAudioReader } from '../disk/frozenReader'
import { asM4a, asWav, isWav } from '../disk/indexRecord'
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
    await rm(library.path(id, '.wav'), { force: true })
  }
  library.readers
    .waitForReaders(id)
    .then(() => library.coordinate(id, release))
    .catch((error: unknown) => {
      library.retryCleanup.add(id)
      library.fail('An archived WAV could not be deleted', error)
    })
}

export function archive(library: Library, row: RecordingIndexEntry, signal: AbortSignal): Promise<void> {
  const { id } = row
  const { helper } = library
  const target = library.path(id, '.m4a')
  async function commit(temporary: string): Promise<void> {
    // The WAV is the only other copy, so the file is checked once more by a process that didn't write it.
    if (!(await helper.validate(temporary, row.bytes / 2, signal))) {
      throw new RecordingError('Recording sample count mismatch')
    }
    await library.coordinate(id, async () => {
      signal.throwIfAborted()
      const now = library.expectResting(id)
      if (!now.taskEndedAt || !isWav(now)) throw new RecordingError('Recording unavailable')
      await publishRecordingFile(helper, temporary, target)
      await library.save({ ...now, ...asM4a(id), transcode: 'done' }, { publish: true })
      releaseArchivedWav(library, id)
    })
  }

  return withFile(library.path(id, '.wav'), OPEN.read, async (file) => {
    const wav = await openFrozenAudioReader(file, 'audio/wav')
    if (wav.size !== row.bytes + WAV_HEADER_BYTES) throw new RecordingError('Recording sample count mismatch')
    const temporary = library.path(id, '.partial.m4a')
    await writeM4aFile(wav.stream(WAV_HEADER_BYTES), target, signal, {
      helper,
      archive: { temporary, commit },
    })
  })
}

async function hasGoodWav(library: Library, { id, bytes }: RecordingIndexEntry): Promise<boolean> {
  try {
    const path = library.path(id, '.wav')
    const { size } = await withFile(path, OPEN.read, (file) => openFrozenAudioReader(file, 'audio/wav'))
    return size === bytes + WAV_HEADER_BYTES
  } catch (error) {
    if (isMissing(error) || messageOf(error).startsWith('Invalid WAV')) return false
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
  const isWavGood = await hasGoodWav(library, row)
  if (isWavGood && isWav(row)) return
  const isM4aGood = await hasGoodM4a(library, row, signal)
  if (isM4aGood) await library.helper.sync(library.path(id, '.m4a'))
  else if (!isWavGood) throw new RecordingError('Recording unavailable')

  await library.coordinate(id, async () => {
    signal.throwIfAborted()
    const now = library.resting(id)
    if (now?.audioFile !== row.audioFile) return
    const audio = isM4aGood ? asM4a(id) : asWav(id)
    const transcode = isM4aGood ? 'done' : 'pending'
    await library.save({ ...now, ...audio, transcode, missing: false }, { publish: true })
    if (isM4aGood) releaseArchivedWav(library, id)
  })
}

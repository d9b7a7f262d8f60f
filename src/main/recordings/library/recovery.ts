/** Brings a record and its peaks back in line with the sound, which is what a crash leaves most of. */
import { rm } from 'node:fs/promises'
import type { RecordingIndexEntry } from '@shared/desktop/recordings'
import { fieldsOf } from '@shared/util/record'
import { WAV_HEADER_BYTES } from '@shared/util/wav'
import { moveFile, OPEN, safeStat, withFile } from '../disk/files'
import { readPieces } from '../disk/frozenReader'
import { asM4a, createIndexRecord, isTime, isWav, setLength } from '../disk/indexRecord'
import { isServiceId } from '../disk/layout'
import { PEAK_BLOCK_BYTES, PeakMeter } from '../disk/peaks'
import { readSoundLength, repairWavFile } from '../disk/wav'
import { logFailure, nullWhenMissing, RecordingError } from '../errors'
import type { Library } from './library'

async function peaksOfM4a(library: Library, row: RecordingIndexEntry): Promise<Uint8Array> {
  const path = library.audioPath(row)
  await safeStat(path)
  return (await library.helper.peaks(path)).subarray(0, Math.floor(row.bytes / PEAK_BLOCK_BYTES))
}

async function peaksOfWav(library: Library, row: RecordingIndexEntry): Promise<Uint8Array> {
  const meter = new PeakMeter()
  if (row.bytes > 0) {
    await withFile(library.audioPath(row), OPEN.read, async (file) => {
      for await (const piece of readPieces(file, WAV_HEADER_BYTES, WAV_HEADER_BYTES + row.bytes - 1)) {
        if (piece.length % 2) throw new RecordingError('Recording truncated')
        meter.add(piece)
      }
    })
    row.pendingPeak = meter.peak
  }
  return meter.take()
}

/** Changes the row in memory only. Peaks that can't be kept are made again when somebody wants to see them. */
export async function rebuildPeaks(library: Library, row: RecordingIndexEntry): Promise<Uint8Array> {
  const path = library.path(row.id, '.peaks')
  const peaks = await (isWav(row) ? peaksOfWav : peaksOfM4a)(library, row)
  await withFile(path, OPEN.replace, (file) => file.writeFile(peaks)).catch(async (error: unknown) => {
    logFailure('Peaks were not kept')(error)
    await rm(path, { force: true })
  })
  return peaks
}

/** What the disk refuses to take now is done at the next load: the sound can be heard without it. */
async function takeLengthFromWav(library: Library, row: RecordingIndexEntry): Promise<void> {
  const wav = library.path(row.id, '.wav')
  await withFile(wav, OPEN.change, (file) => repairWavFile(file, row.empty)).catch(
    logFailure('A WAV was not repaired'),
  )
  setLength(row, await withFile(wav, OPEN.read, readSoundLength))
  if (!row.empty) await rebuildPeaks(library, row)
}

/**
 * For a recording that was left open. The length comes from the file, so nothing written is lost. One that was
 * archived meanwhile has no WAV any more, and is whole.
 */
export async function recover(library: Library, row: RecordingIndexEntry): Promise<void> {
  if (await safeStat(library.path(row.id, '.wav')).catch(nullWhenMissing)) {
    await takeLengthFromWav(library, row)
  } else if (isWav(row)) {
    row.missing = true
    row.empty = row.bytes === 0
    if (row.bytes > 0) row.lastErrorCode = 'recording_file_missing'
  }
  row.state = 'interrupted'
  row.interrupted = true
  await library.keep(row)
}

/** Its peaks tell the length to a tenth of a second, and are given only for a whole file. */
async function takeLengthFromM4a(library: Library, row: RecordingIndexEntry): Promise<void> {
  Object.assign(row, asM4a(row.id), { transcode: 'done' })
  setLength(row, (await library.helper.peaks(library.audioPath(row))).length * PEAK_BLOCK_BYTES)
}

/** Makes a record from the sound and from what is left of the old one, which is put aside. */
export async function recreate(library: Library, id: string, damaged: unknown): Promise<RecordingIndexEntry> {
  const record = fieldsOf(damaged)
  const left = record.id === id ? record : {}
  const taskId = isServiceId(left.taskId) ? left.taskId : 0
  const title = typeof left.title === 'string' ? left.title : ''
  const row = createIndexRecord(taskId, { ...left, title }, id)
  row.state = 'interrupted'
  // A WAV beside an M4A is whole: it goes only when the other is.
  const hasWav = await safeStat(library.path(id, '.wav')).catch(nullWhenMissing)
  await (hasWav ? takeLengthFromWav : takeLengthFromM4a)(library, row)

  const endedAt = Math.round((await safeStat(library.audioPath(row))).mtimeMs)
  row.startedAt = isTime(left.startedAt) ? left.startedAt : Math.round(endedAt - row.durationMs)
  if (isTime(left.taskEndedAt)) row.taskEndedAt = left.taskEndedAt
  // Nobody will ever say that an unknown task has ended, and only then is its recording archived or deleted.
  else if (taskId === 0 || !isWav(row)) row.taskEndedAt = endedAt

  const path = library.path(id, '.json')
  // Anything but a file is simply replaced.
  await safeStat(path)
    .then(() => moveFile(path, library.path(id, '.damaged.json')))
    .catch(logFailure('No damaged record was put aside'))
  await library.keep(row)
  return row
}

/** Brings a record and its peaks back in line with the sound, which is what a crash leaves most of. */
import type { RecordingIndexEntry } from '@shared/desktop/recordings'
import { WAV_HEADER_BYTES } from '@shared/util/wav'
import { OPEN, safeStat, withFile } from '../disk/files'
import { readPieces } from '../disk/frozenReader'
import { isWav, setLength } from '../disk/indexRecord'
import { PEAK_BLOCK_BYTES, PeakMeter } from '../disk/peaks'
import { repairWavFile } from '../disk/wav'
import { nullWhenMissing, RecordingError } from '../errors'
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

/** Changes the row in memory only. */
export async function rebuildPeaks(library: Library, row: RecordingIndexEntry): Promise<void> {
  const peaks = await (isWav(row) ? peaksOfWav : peaksOfM4a)(library, row)
  await withFile(library.path(row.id, '.peaks'), OPEN.replace, (file) => file.writeFile(peaks))
}

/** For a recording that was left open. The length comes from the file, so nothing written is lost. */
export async function recover(library: Library, row: RecordingIndexEntry): Promise<void> {
  const wav = library.path(row.id, '.wav')
  row.state = 'interrupted'
  row.interrupted = true
  if (await safeStat(wav).catch(nullWhenMissing)) {
    setLength(row, await withFile(wav, OPEN.change, repairWavFile))
    if (!row.empty) await rebuildPeaks(library, row)
  } else {
    row.missing = true
    row.empty = row.bytes === 0
    if (row.bytes > 0) row.lastErrorCode = 'recording_file_missing'
  }
  await library.save(row)
}

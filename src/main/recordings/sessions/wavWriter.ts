/** The open WAV file of one recording, with its peaks and its record. */
import { type FileHandle, rm } from 'node:fs/promises'
import type { RecordingIndexEntry } from '@shared/desktop/recordings'
import { WAV_HEADER_BYTES } from '@shared/util/wav'
import { OPEN, openFile, safeStat, withFile, writeAt } from '../disk/files'
import { asWav, setLength } from '../disk/indexRecord'
import { PEAK_BLOCK_BYTES, PeakMeter } from '../disk/peaks'
import { repairWavFile, WAV_DATA_LIMIT_BYTES, writeWavHeader } from '../disk/wav'
import { logFailure, messageOf, RecordingError } from '../errors'
import type { Library } from '../library/library'
import { rebuildPeaks } from '../library/recovery'

async function abandon(library: Library, id: string, file: FileHandle, error: unknown): Promise<void> {
  await file.close().catch(logFailure('A recording did not close'))
  library.activeIds.delete(id)
  library.staleIds.add(id)
  library.fail('A recording could not be written', error)
}

export class WavWriter {
  /** The message of the failure that broke it. */
  failed: string | null = null
  private readonly meter: PeakMeter

  private constructor(
    readonly library: Library,
    /** The very object that the library lists, so that a change by either side is seen by both. */
    readonly row: RecordingIndexEntry,
    private readonly file: FileHandle,
  ) {
    this.meter = new PeakMeter(row.bytes, row.pendingPeak)
  }

  /** Goes on behind the sound that the recording has. */
  static open(library: Library, id: string): Promise<WavWriter> {
    return library.coordinate(id, async () => {
      const row = library.expectResting(id)
      if (row.taskEndedAt) throw new RecordingError('Recording unavailable')
      const path = library.path(id, '.wav')
      if (!row.empty) await safeStat(path)
      const file = await openFile(path, row.empty ? OPEN.changeOrCreate : OPEN.change)
      try {
        setLength(row, await repairWavFile(file, row.empty))
        Object.assign(row, asWav(id))
        row.state = 'recording'
        delete row.missing
        await library.save(row)
      } catch (error) {
        await abandon(library, id, file, error)
        throw error
      }
      library.activeIds.add(id)
      return new WavWriter(library, row, file)
    })
  }

  async write(chunk: Uint8Array): Promise<void> {
    const { row } = this
    if (this.failed !== null) throw new RecordingError(`Recording failed: ${this.failed}`)
    try {
      if (row.bytes + chunk.length > WAV_DATA_LIMIT_BYTES) throw new RecordingError('RECORDING_SIZE_LIMIT')
      const written = writeAt(this.file, chunk, WAV_HEADER_BYTES + row.bytes)
      // Measured while the disk works; after a failed write the peaks are rebuilt from the file anyway.
      this.meter.add(chunk)
      await written
      setLength(row, row.bytes + chunk.length)
    } catch (error) {
      this.fail(error)
      throw error
    }
  }

  /** The header waits until the end: after a crash the file's length tells more than it could. */
  async checkpoint(): Promise<void> {
    this.row.pendingPeak = this.meter.peak
    await this.library.save(this.row)
    await this.appendPeaks()
  }

  fail(error: unknown): void {
    this.failed = this.row.lastErrorCode = messageOf(error)
    this.library.fail('A recording has stopped', error)
  }

  async close(): Promise<void> {
    const { library, row, file } = this
    const hasFailed = this.failed !== null
    try {
      // A write that failed may have left a part of its chunk.
      if (hasFailed) setLength(row, await repairWavFile(file))
      else await writeWavHeader(file, row.bytes)
      await file.close()
      row.pendingPeak = this.meter.peak
      if (hasFailed || (row.bytes > 0 && row.bytes < PEAK_BLOCK_BYTES)) await rebuildPeaks(library, row)
      else if (row.empty) await rm(library.path(row.id, '.wav'), { force: true })
      else await this.appendPeaks()
      row.endedAt = Date.now()
      row.state = hasFailed ? 'interrupted' : 'ready'
      if (hasFailed) row.interrupted = true
      await library.save(row)
      library.activeIds.delete(row.id)
    } catch (error) {
      await abandon(library, row.id, file, error)
      throw error
    }
  }

  private async appendPeaks(): Promise<void> {
    const peaks = this.meter.take()
    if (!peaks.length) return
    await withFile(this.library.path(this.row.id, '.peaks'), OPEN.append, (file) => file.writeFile(peaks))
  }
}

/** The open WAV file of one recording, with its peaks and its record. */
import { type FileHandle, rm } from 'node:fs/promises'
import type { RecordingIndexEntry } from '@shared/desktop/recordings'
import { WAV_HEADER_BYTES } from '@shared/util/wav'
import { OPEN, openFile, safeStat, withFile, writeAt } from '../disk/files'
import { asWav, setLength } from '../disk/indexRecord'
import { PEAK_BLOCK_BYTES, PeakMeter } from '../disk/peaks'
import { repairWavFile, WAV_DATA_LIMIT_BYTES, writeWavHeader } from '../disk/wav'
import { isMissing, logFailure, messageOf, RecordingError } from '../errors'
import type { Library } from '../library/library'
import { rebuildPeaks } from '../library/recovery'

async function abandon(library: Library, id: string, file: FileHandle, error: unknown): Promise<void> {
  await file.close().catch(logFailure('A recording did not close'))
  library.activeIds.delete(id)
  library.staleIds.add(id)
  library.fail('A recording could not be written', error)
}

/** They are missing where the disk was too full to keep them. */
async function hasAllPeaks(library: Library, { id, bytes }: RecordingIndexEntry): Promise<boolean> {
  const kept = await safeStat(library.path(id, '.peaks')).then(
    ({ size }) => size,
    () => 0,
  )
  return kept === Math.floor(bytes / PEAK_BLOCK_BYTES)
}

export class WavWriter {
  /** The message of the failure that broke it. */
  failed: string | null = null
  private saving: Promise<void> | null = null

  private constructor(
    readonly library: Library,
    /** The very object that the library lists, so that a change by either side is seen by both. */
    readonly row: RecordingIndexEntry,
    private readonly file: FileHandle,
    private readonly meter: PeakMeter,
    /** False when the peaks file has a gap. It is made anew at the end. */
    private arePeaksWhole: boolean,
  ) {}

  /** Goes on behind the sound that the recording has. */
  static open(library: Library, id: string): Promise<WavWriter> {
    return library.coordinate(id, async () => {
      const row = library.expectResting(id)
      if (row.taskEndedAt) throw new RecordingError('Recording unavailable')
      const file = await openFile(library.path(id, '.wav'), OPEN.changeOrCreate)
      const lengthBefore = row.bytes
      try {
        setLength(row, await repairWavFile(file, true))
      } catch (error) {
        await abandon(library, id, file, error)
        throw error
      }
      Object.assign(row, asWav(id))
      row.state = 'recording'
      delete row.missing
      delete row.lastErrorCode
      await library.keep(row)
      library.activeIds.add(id)
      return new WavWriter(
        library,
        row,
        file,
        new PeakMeter(row.bytes, row.pendingPeak),
        row.bytes === lengthBefore && (await hasAllPeaks(library, row)),
      )
    })
  }

  async write(chunk: Uint8Array): Promise<void> {
    const { row, file } = this
    if (this.failed !== null) throw new RecordingError(`Recording failed: ${this.failed}`)
    try {
      if (row.bytes + chunk.length > WAV_DATA_LIMIT_BYTES) throw new RecordingError('RECORDING_SIZE_LIMIT')
      const written = writeAt(file, chunk, WAV_HEADER_BYTES + row.bytes)
      // Measured while the disk works; after a failed write the peaks are rebuilt from the file anyway.
      this.meter.add(chunk)
      await written
      setLength(row, row.bytes + chunk.length)
    } catch (error) {
      this.fail(error)
      // A part of the chunk may be there, and the page will send all of it again.
      await file.truncate(WAV_HEADER_BYTES + row.bytes).catch(logFailure('A broken chunk was not removed'))
      throw error
    }
  }

  /**
   * Fails only when the sound can't be put on stable storage. The record and the peaks can be made from it,
   * and wait for the next time. The header waits until the end: after a crash the file's length tells more.
   */
  checkpoint(): Promise<void> {
    this.saving ??= this.saveAll().finally(() => (this.saving = null))
    return this.saving
  }

  fail(error: unknown): void {
    this.failed = this.row.lastErrorCode = messageOf(error)
    this.library.fail('A recording has stopped', error)
  }

  async close(): Promise<void> {
    const { library, row, file } = this
    const hasFailed = this.failed !== null
    await this.saving?.catch(() => undefined) // its own caller hears of it
    try {
      if (hasFailed) setLength(row, await repairWavFile(file))
      else await writeWavHeader(file, row.bytes)
      await file.close()
    } catch (error) {
      // The shell may end before the next use, and must know later that the sound was refused.
      await library.keep(row)
      await abandon(library, row.id, file, error)
      throw error
    }
    if (row.empty && !hasFailed) {
      await rm(library.path(row.id, '.wav'), { force: true }).catch(logFailure('An empty WAV is left'))
    } else await this.finishPeaks()
    row.endedAt = Date.now()
    row.state = hasFailed ? 'interrupted' : 'ready'
    if (hasFailed) row.interrupted = true
    await library.keep(row)
    library.activeIds.delete(row.id)
  }

  private async saveAll(): Promise<void> {
    await this.file.datasync()
    await this.expectInPlace()
    this.row.pendingPeak = this.meter.peak
    await this.appendPeaks()
    await this.library.keep(this.row)
  }

  /** A file goes on taking sound when somebody has deleted it, or moved its folder away. */
  private async expectInPlace(): Promise<void> {
    try {
      await safeStat(this.library.path(this.row.id, '.wav'))
    } catch (error) {
      // Any other failure says nothing of the sound, which has just been flushed.
      if (isMissing(error)) throw error
    }
  }

  private async appendPeaks(): Promise<void> {
    const peaks = this.meter.take()
    if (!peaks.length || !this.arePeaksWhole) return
    const path = this.library.path(this.row.id, '.peaks')
    await withFile(path, OPEN.append, (file) => file.writeFile(peaks)).catch((error: unknown) => {
      this.arePeaksWhole = false
      logFailure('Peaks are made anew later')(error)
    })
  }

  private async finishPeaks(): Promise<void> {
    const { library, row, meter } = this
    row.pendingPeak = meter.peak
    await this.appendPeaks()
    if (this.failed === null && this.arePeaksWhole && row.bytes >= PEAK_BLOCK_BYTES) return
    await rebuildPeaks(library, row).catch(logFailure('Peaks could not be made'))
  }
}

/** The waveform: one byte for the loudest sample of every whole 100 ms. */
const BLOCK_SAMPLES = 1600
export const PEAK_BLOCK_BYTES = 2 * BLOCK_SAMPLES

export class PeakMeter {
  /** Of the block that is not whole yet: its loudest sample, and how many it has. */
  peak: number
  private samples: number
  private peaks: number[] = []

  /** Goes on where a recording of that length stands. */
  constructor(dataBytes = 0, pendingPeak = 0) {
    this.peak = pendingPeak
    this.samples = (dataBytes / 2) % BLOCK_SAMPLES
  }

  /** Takes whole samples that begin at an even place of their buffer. */
  add({ buffer, byteOffset, length }: Uint8Array): void {
    const values = new Int16Array(buffer, byteOffset, length / 2)
    for (let at = 0; at < values.length;) {
      const end = Math.min(values.length, at + BLOCK_SAMPLES - this.samples)
      this.samples += end - at
      let { peak } = this
      for (; at < end; at++) peak = Math.max(peak, Math.abs(values[at]!))
      this.peak = peak
      if (this.samples < BLOCK_SAMPLES) return
      this.peaks.push(Math.round((peak * 255) / 32_768))
      this.peak = this.samples = 0
    }
  }

  /** The bytes of the blocks that became whole since it was last asked. */
  take(): Uint8Array {
    const bytes = Uint8Array.from(this.peaks)
    this.peaks = []
    return bytes
  }
}

import type { FileHandle } from 'node:fs/promises'
import type { StreamTargetChunk } from 'mediabunny'
import { readAt, withFile, writeAt } from './files'
import { appendSummary, PEAK_BLOCK_SAMPLES, type Summary } from './summaryBox'

const SAMPLE_RATE = 16_000
const BITS_PER_SECOND = 48_000
const WRITE_BYTES = 1 << 20

/** The samples of a stream whose pieces may end in the middle of one. */
async function* samplesOf(input: AsyncIterable<Buffer>): AsyncGenerator<Int16Array> {
  let rest: Buffer = Buffer.alloc(0)
  for await (const piece of input) {
    const bytes = Buffer.concat([rest, piece])
    const length = bytes.length - (bytes.length % 2)
    rest = bytes.subarray(length)
    if (length) yield new Int16Array(new Uint8Array(bytes.subarray(0, length)).buffer)
  }
  if (rest.length) throw new Error('The sound ends in the middle of a sample')
}

function createSummary() {
  const peaks: number[] = []
  let count = 0
  let peak = 0
  return {
    get seconds() {
      return count / SAMPLE_RATE
    },
    add(samples: Int16Array): void {
      for (const sample of samples) {
        peak = Math.max(peak, Math.abs(sample))
        if (++count % PEAK_BLOCK_SAMPLES) continue
        peaks.push(Math.round((peak * 255) / 32_768))
        peak = 0
      }
    },
    result: (): Summary => ({ samples: count, peaks: Uint8Array.from(peaks) }),
  }
}

async function encode(input: AsyncIterable<Buffer>, file: FileHandle): Promise<Summary> {
  // Loaded here, so that the other commands start without them.
  const { AudioSample, AudioSampleSource, Mp4OutputFormat, Output, StreamTarget } = await import('mediabunny')
  const { registerAacEncoder } = await import('@mediabunny/aac-encoder')
  registerAacEncoder()

  const writable = new WritableStream<StreamTargetChunk>({
    write: ({ data, position }) => writeAt(file, data, position),
  })
  const output = new Output({
    // With the index at the end the sound goes straight to the disk.
    format: new Mp4OutputFormat({ fastStart: false }),
    target: new StreamTarget(writable, { chunked: true, chunkSize: WRITE_BYTES }),
  })
  const source = new AudioSampleSource({ codec: 'aac', bitrate: BITS_PER_SECOND })
  output.addAudioTrack(source)
  await output.start()

  const summary = createSummary()
  for await (const data of samplesOf(input)) {
    const sample = new AudioSample({
      data,
      format: 's16',
      numberOfChannels: 1,
      sampleRate: SAMPLE_RATE,
      timestamp: summary.seconds,
    })
    summary.add(data)
    await source.add(sample)
    sample.close()
  }
  if (!summary.seconds) throw new Error('There is no sound')
  await output.finalize()
  return summary.result()
}

/** Reads the file as a player would: its index must hold all of the sound, and the last of it must be there. */
async function expectWhole(file: FileHandle, samples: number): Promise<void> {
  const { EncodedPacketSink, Input, MP4, StreamSource } = await import('mediabunny')
  const { size } = await file.stat()
  const source = new StreamSource({
    getSize: () => size,
    read: (start, end) => readAt(file, start, end - start),
  })
  const track = await new Input({ formats: [MP4], source }).getPrimaryAudioTrack()
  const last = track && (await new EncodedPacketSink(track).getPacket(Infinity))
  const written = last?.data.length ? Math.round((last.timestamp + last.duration) * SAMPLE_RATE) : 0
  if (written < samples) throw new Error(`The file holds ${written} of ${samples} samples`)
}

/**
 * A shell that crashed may have been followed by another, which has put a new file at the same path. Asked once
 * the file is open, this tells that it is still the one that was meant for us.
 */
function expectShellAlive(): void {
  const pid = Number(process.env.ROVUZE_SHELL_PID)
  if (!pid) return
  if (process.ppid !== pid) throw new Error('The shell has ended')
  // Windows goes on naming a parent that has ended; this throws then.
  process.kill(pid, 0)
}

/** Settles only when the file is whole and on stable storage. The end is padded to 1,024 samples. */
export const transcode = (input: AsyncIterable<Buffer>, path: string): Promise<void> =>
  withFile(path, 'write', async (file) => {
    expectShellAlive()
    if ((await file.stat()).size) throw new Error('The output file is not empty')
    const summary = await encode(input, file)
    await expectWhole(file, summary.samples)
    await appendSummary(file, summary)
    await file.sync()
  })

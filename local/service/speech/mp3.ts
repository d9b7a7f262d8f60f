/** Mono samples as an MP3 file. */
import { registerMp3Encoder } from '@mediabunny/mp3-encoder'
import { AudioSample, AudioSampleSource, BufferTarget, Mp3OutputFormat, Output } from 'mediabunny'

export const MP3_SAMPLE_RATE = 22_050
const BITS_PER_SECOND = 64_000

async function encode(samples: Int16Array, bitrate: number): Promise<Buffer> {
  if (samples.length === 0) return Buffer.alloc(0)
  registerMp3Encoder()
  const output = new Output({ format: new Mp3OutputFormat(), target: new BufferTarget() })
  const source = new AudioSampleSource({ codec: 'mp3', bitrate })
  output.addAudioTrack(source)
  await output.start()
  const sound = new AudioSample({
    data: samples,
    format: 's16',
    numberOfChannels: 1,
    sampleRate: MP3_SAMPLE_RATE,
    timestamp: 0,
  })
  await source.add(sound).finally(() => sound.close())
  await output.finalize()
  return Buffer.from(output.target.buffer!)
}

let earlier: Promise<unknown> = Promise.resolve()

/** Each file is encoded on a thread of its own. Answers keep the order of the questions, as speech must. */
export function encodeMp3(samples: Int16Array, bitsPerSecond = BITS_PER_SECOND): Promise<Buffer> {
  const file = encode(samples, bitsPerSecond)
  const settled = Promise.allSettled([earlier, file])
  earlier = settled.then(() => undefined)
  return settled.then(() => file)
}

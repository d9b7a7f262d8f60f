/** The little that the service needs to know about sound: how loud it is, and two files to put it in. */

const WAV_HEADER_BYTES = 44
const RATE = 16_000

/** 16 kHz mono PCM, as it arrived, with the header that makes it a file. */
export function wavFile(pcm: Buffer): Buffer {
  const header = Buffer.alloc(WAV_HEADER_BYTES)
  header.write('RIFF', 0)
  header.writeUInt32LE(WAV_HEADER_BYTES - 8 + pcm.length, 4)
  header.write('WAVEfmt ', 8)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20)
  header.writeUInt16LE(1, 22)
  header.writeUInt32LE(RATE, 24)
  header.writeUInt32LE(RATE * 2, 28)
  header.writeUInt16LE(2, 32)
  header.writeUInt16LE(16, 34)
  header.write('data', 36)
  header.writeUInt32LE(pcm.length, 40)
  return Buffer.concat([header, pcm])
}

/** Root mean square of 16-bit samples. */
export function loudness(pcm: Buffer): number {
  const samples = Math.floor(pcm.length / 2)
  if (samples === 0) return 0
  let sum = 0
  for (let index = 0; index < samples; index += 1) sum += pcm.readInt16LE(index * 2) ** 2
  return Math.sqrt(sum / samples)
}

/** Loudness above which a piece counts as speech. */
export const SPEECH_LEVEL = 200

const MP3_FRAME_BYTES = 24
export const MP3_FRAME_MS = 24
/** MPEG 2 layer 3, no checksum, 8 kbit/s, 24 kHz, mono. */
const MP3_HEADER = [0xff, 0xf3, 0x14, 0xc0]
const TONE_LINE = 20
const TONE_GAIN = 196

/** Writes numbers bit after bit, the highest first. */
function bits(length: number, ...numbers: [value: number, width: number][]): Buffer {
  const text = numbers.map(([value, width]) => value.toString(2).padStart(width, '0')).join('')
  const padded = text.padEnd(length * 8, '0')
  return Buffer.from(
    Array.from({ length }, (_, index) => Number.parseInt(padded.slice(index * 8, index * 8 + 8), 2)),
  )
}

/** A steady tone of about 420 Hz: one line of the spectrum set in every frame, all others silent. */
export function toneMp3(durationMs: number): Buffer {
  const quads = TONE_LINE / 4
  const sound: [number, number][] = [
    // Lines come in fours; this table writes a silent four as 1111, and a set line as a 0 and its sign.
    ...Array.from({ length: quads }, (): [number, number] => [0b1111, 4]),
    [0b0111, 4],
    [0, 1],
  ]
  const soundBits = quads * 4 + 5
  const frame = Buffer.concat([
    Buffer.from(MP3_HEADER),
    bits(
      MP3_FRAME_BYTES - MP3_HEADER.length,
      [0, 8 + 1],
      [soundBits, 12],
      [0, 9],
      [TONE_GAIN, 8],
      // Everything else as it comes, up to the choice of the table for fours.
      [0, 9 + 1 + 15 + 4 + 3 + 1],
      [1, 1],
      ...sound,
    ),
  ])
  const frames = Math.max(1, Math.ceil(durationMs / MP3_FRAME_MS))
  return Buffer.concat(Array.from({ length: frames }, () => frame))
}

/** The little that the service needs to know about sound: how loud it is, and a file to put it in. */

export const WAV_HEADER_BYTES = 44
const RATE = 16_000

/** Mono PCM, as it arrived, with the header that makes it a file. */
export function wavFile(pcm: Buffer, rate = RATE): Buffer {
  const header = Buffer.alloc(WAV_HEADER_BYTES)
  header.write('RIFF', 0)
  header.writeUInt32LE(WAV_HEADER_BYTES - 8 + pcm.length, 4)
  header.write('WAVEfmt ', 8)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20)
  header.writeUInt16LE(1, 22)
  header.writeUInt32LE(rate, 24)
  header.writeUInt32LE(rate * 2, 28)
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

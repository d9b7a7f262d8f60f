/** The one form of WAV that the library holds: 16 kHz, mono, 16 bits, behind a header of 44 bytes. */
import type { FileHandle } from 'node:fs/promises'
import { buildWavHeader, WAV_HEADER_BYTES } from '@shared/util/wav'
import { RecordingError } from '../errors'
import { writeAt } from './files'

export const SAMPLE_RATE = 16_000
export const BYTES_PER_MS = 32
/** The most that the header's length field can tell: a little over 37 hours. */
export const WAV_DATA_LIMIT_BYTES = 4_294_967_258

export const wavHeaderFor = (dataBytes: number): Uint8Array => buildWavHeader(dataBytes, SAMPLE_RATE)

/** A loss of power can leave a file of zeros, as long as the sound was. */
async function hasSound(file: FileHandle): Promise<boolean> {
  const piece = Buffer.alloc(65_536)
  for (let at = WAV_HEADER_BYTES; ; at += piece.length) {
    const { bytesRead } = await file.read(piece, 0, piece.length, at)
    if (!bytesRead) return false
    if (piece.subarray(0, bytesRead).some(Boolean)) return true
  }
}

/** The length of a file's sound. It is the file's own: after a crash or a cut the header tells another. */
export async function readSoundLength(file: FileHandle): Promise<number> {
  const { size } = await file.stat()
  const bytes = size - WAV_HEADER_BYTES - (size % 2)
  if (bytes < 0 || bytes > WAV_DATA_LIMIT_BYTES) throw new RecordingError('Invalid WAV length')
  const { buffer: found } = await file.read(Buffer.alloc(WAV_HEADER_BYTES), 0, WAV_HEADER_BYTES, 0)
  const wanted = wavHeaderFor(bytes)
  const agree = (start: number, end: number): boolean =>
    found.subarray(start, end).equals(wanted.subarray(start, end))
  const isWav = agree(0, 4) && agree(8, 12)
  // A damaged header can be made anew, but one that tells another format is to be believed.
  const isUsable = isWav ? agree(12, 40) : await hasSound(file)
  if (!isUsable) throw new RecordingError('Invalid WAV format')
  return bytes
}

export async function writeWavHeader(file: FileHandle, dataBytes: number): Promise<void> {
  await writeAt(file, wavHeaderFor(dataBytes), 0)
  await file.sync()
}

/** Makes the header tell the file's true length, and gives the length of its sound. */
export async function repairWavFile(file: FileHandle, mayCreate = false): Promise<number> {
  const { size } = await file.stat()
  // A full disk may have taken only a part of the first header.
  const dataBytes = mayCreate && size < WAV_HEADER_BYTES ? 0 : await readSoundLength(file)
  if (size > WAV_HEADER_BYTES + dataBytes) await file.truncate(WAV_HEADER_BYTES + dataBytes)
  await writeWavHeader(file, dataBytes)
  return dataBytes
}

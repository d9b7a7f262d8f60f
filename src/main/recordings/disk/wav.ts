/** The one form of WAV that the library holds: 16 kHz, mono, 16 bits, behind a header of 44 bytes. */
import type { FileHandle } from 'node:fs/promises'
import { RecordingError } from '../errors'
import { writeAt } from './files'

export const SAMPLE_RATE = 16_000
export const BYTES_PER_MS = 32
export const WAV_HEADER_BYTES = 44
/** The most that the header's length field can tell: a little over 37 hours. */
export const WAV_DATA_LIMIT_BYTES = 4_294_967_258

export function buildWavHeader(dataBytes: number, sampleRate = SAMPLE_RATE): Buffer {
  const header = Buffer.alloc(WAV_HEADER_BYTES)
  header.write('RIFF', 0)
  header.writeUInt32LE(dataBytes + 36, 4)
  header.write('WAVEfmt ', 8)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20) // integer PCM
  header.writeUInt16LE(1, 22) // channels
  header.writeUInt32LE(sampleRate, 24)
  header.writeUInt32LE(sampleRate * 2, 28)
  header.writeUInt16LE(2, 32) // bytes of a sample
  header.writeUInt16LE(16, 34) // bits of a sample
  header.write('data', 36)
  header.writeUInt32LE(dataBytes, 40)
  return header
}

function dataBytesOf(fileBytes: number): number {
  const bytes = fileBytes - WAV_HEADER_BYTES
  if (bytes < 0 || bytes > WAV_DATA_LIMIT_BYTES) throw new RecordingError('Invalid WAV length')
  return bytes
}

async function readHeader(file: FileHandle): Promise<Buffer> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(WAV_HEADER_BYTES), 0, WAV_HEADER_BYTES, 0)
  return buffer.subarray(0, bytesRead)
}

export async function writeWavHeader(file: FileHandle, dataBytes: number): Promise<void> {
  await writeAt(file, buildWavHeader(dataBytes), 0)
  await file.sync()
}

/** Makes the header tell the file's true length, and gives the length of its sound. */
export async function repairWavFile(file: FileHandle, mayCreate = false): Promise<number> {
  const { size } = await file.stat()
  if (size === 0 && mayCreate) {
    await writeAt(file, buildWavHeader(0), 0)
    return 0
  }
  const halfSample = size % 2
  const dataBytes = dataBytesOf(size) - halfSample
  const [found, wanted] = [await readHeader(file), buildWavHeader(dataBytes)]
  const agree = (start: number, end: number): boolean =>
    found.subarray(start, end).equals(wanted.subarray(start, end))
  if (found.length < WAV_HEADER_BYTES || !agree(0, 4) || !agree(8, 40)) {
    throw new RecordingError('Invalid WAV format')
  }
  if (halfSample) await file.truncate(WAV_HEADER_BYTES + dataBytes)
  await writeWavHeader(file, dataBytes)
  return dataBytes
}

/** The header of a finished file, which must tell exactly its length. */
export async function readExactHeader(file: FileHandle, fileBytes: number): Promise<Buffer> {
  if (fileBytes % 2) throw new RecordingError('Invalid WAV length')
  const header = buildWavHeader(dataBytesOf(fileBytes))
  if (!header.equals(await readHeader(file))) throw new RecordingError('Invalid WAV header')
  return header
}

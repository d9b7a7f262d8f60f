/** The one form of WAV that the library holds: 16 kHz, mono, 16 bits, behind a header of 44 bytes. */
import type { FileHandle } from 'node:fs/promises'
import { buildWavHeader, WAV_HEADER_BYTES } from '@shared/util/wav'
import { RecordingError } from '../errors'
import { writeAt } from './files'

export const SAMPLE_RATE = 16_000
export const BYTES_PER_MS = 32
/** The most that the header's length field can tell: a little over 37 hours. */
export const WAV_DATA_LIMIT_BYTES = 4_294_967_258

const headerFor = (dataBytes: number): Uint8Array => buildWavHeader(dataBytes, SAMPLE_RATE)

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
  await writeAt(file, headerFor(dataBytes), 0)
  await file.sync()
}

/** Makes the header tell the file's true length, and gives the length of its sound. */
export async function repairWavFile(file: FileHandle, mayCreate = false): Promise<number> {
  const { size } = await file.stat()
  if (size === 0 && mayCreate) {
    await writeAt(file, headerFor(0), 0)
    return 0
  }
  const halfSample = size % 2
  const dataBytes = dataBytesOf(size) - halfSample
  const [found, wanted] = [await readHeader(file), headerFor(dataBytes)]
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
  const header = await readHeader(file)
  if (!header.equals(headerFor(dataBytesOf(fileBytes)))) throw new RecordingError('Invalid WAV header')
  return header
}

/**
 * There is no decoder here, so what is known of the sound while it is encoded is kept in the file: in a last
 * box of the type `free`, which players skip.
 *
 *   box size (4) | "free" | peaks, a byte each | sample count (8) | mark (8) | SHA-256 of all before it (32)
 */
import { createHash } from 'node:crypto'
import type { FileHandle } from 'node:fs/promises'
import { readAt, writeAt } from './files'

export const PEAK_BLOCK_SAMPLES = 1600

const MARK = Buffer.from('rovuze01')
const HEADER_BYTES = 8
const COUNT_BYTES = 8
const HASH_BYTES = 32
const END_BYTES = COUNT_BYTES + MARK.length + HASH_BYTES
const READ_BYTES = 1 << 20

export interface Summary {
  samples: number
  peaks: Uint8Array
}

async function hashOf(file: FileHandle, length: number): Promise<Buffer> {
  const hash = createHash('sha256')
  for (let at = 0; at < length; at += READ_BYTES) {
    hash.update(await readAt(file, at, Math.min(READ_BYTES, length - at)))
  }
  return hash.digest()
}

export async function appendSummary(file: FileHandle, { samples, peaks }: Summary): Promise<void> {
  const { size } = await file.stat()
  const header = Buffer.from('\0\0\0\0free')
  header.writeUInt32BE(HEADER_BYTES + peaks.length + END_BYTES)
  const count = Buffer.alloc(COUNT_BYTES)
  count.writeBigUInt64BE(BigInt(samples))
  const box = Buffer.concat([header, peaks, count, MARK])
  await writeAt(file, box, size)
  await writeAt(file, await hashOf(file, size + box.length), size + box.length)
}

/** Null unless every byte of the file is as it was written. */
export async function readSummary(file: FileHandle): Promise<Summary | null> {
  const { size } = await file.stat()
  if (size < HEADER_BYTES + END_BYTES) return null
  const end = await readAt(file, size - END_BYTES, END_BYTES)
  if (!end.subarray(COUNT_BYTES, -HASH_BYTES).equals(MARK)) return null
  if (!end.subarray(-HASH_BYTES).equals(await hashOf(file, size - HASH_BYTES))) return null
  const samples = Number(end.readBigUInt64BE())
  const peakCount = Math.floor(samples / PEAK_BLOCK_SAMPLES)
  if (peakCount > size - END_BYTES) return null
  return { samples, peaks: await readAt(file, size - END_BYTES - peakCount, peakCount) }
}

/** A sound file as it was when it was opened, read in small pieces. */
import type { FileHandle } from 'node:fs/promises'
import type { RecordingIndexEntry } from '@shared/desktop/recordings'
import { RecordingError } from '../errors'
import { readSoundLength, wavHeaderFor } from './wav'

export const PIECE_BYTES = 65_536

export interface FrozenAudioReader {
  readonly size: number
  readonly mimeType: RecordingIndexEntry['mimeType']
  /** The bytes from `start` to `end`, both included. */
  stream(start?: number, end?: number): AsyncGenerator<Uint8Array>
}

export async function* readPieces(file: FileHandle, start: number, end: number): AsyncGenerator<Buffer> {
  for (let at = start; at <= end;) {
    const length = Math.min(PIECE_BYTES, end - at + 1)
    const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, at)
    if (!bytesRead) throw new RecordingError('Recording truncated')
    at += bytesRead
    yield buffer.subarray(0, bytesRead)
  }
}

export async function openFrozenAudioReader(
  file: FileHandle,
  mimeType: FrozenAudioReader['mimeType'],
): Promise<FrozenAudioReader> {
  const status = await file.stat()
  if (!status.isFile()) throw new RecordingError('Invalid recording file')
  // Made here: the header on disk may tell another length, and a task that is resumed rewrites it.
  const soundBytes = mimeType === 'audio/wav' ? await readSoundLength(file) : null
  const header = soundBytes === null ? new Uint8Array() : wavHeaderFor(soundBytes)
  const size = soundBytes === null ? status.size : header.length + soundBytes
  return {
    size,
    mimeType,
    async *stream(start = 0, end = size - 1) {
      if (start < header.length) yield header.slice(start, end + 1)
      yield* readPieces(file, Math.max(start, header.length), Math.min(end, size - 1))
    },
  }
}

/** Sound on its way to the shell: collected in the page, appended in order, a piece at a time. */
import { RECORDING_MAX_CHUNK_BYTES } from '@shared/recordingStorage'

/** About 65 s of sound. */
export const MAX_PENDING_BYTES = 2 * 1024 * 1024

/** What all recordings together hold in the page. */
export interface PendingBytes {
  count: number
}

interface PcmQueueOptions {
  pending: PendingBytes
  /** Never rejects. */
  append(pcm: Uint8Array): Promise<void>
  /** A frame was dropped: the shell has taken nothing for too long. */
  onOverflow(): void
}

/** Each piece owns its whole buffer: the bridge would copy all of a larger one. */
function* piecesOf(chunks: readonly Uint8Array[], totalBytes: number): Generator<Uint8Array> {
  const batch = new Uint8Array(totalBytes)
  let filled = 0
  for (const chunk of chunks) {
    batch.set(chunk, filled)
    filled += chunk.length
  }
  for (let start = 0; start < totalBytes; start += RECORDING_MAX_CHUNK_BYTES) {
    yield batch.slice(start, start + RECORDING_MAX_CHUNK_BYTES)
  }
}

export function createPcmQueue({ pending, append, onOverflow }: PcmQueueOptions) {
  let chunks: Uint8Array[] = []
  let heldBytes = 0
  let isDropped = false
  let tail: Promise<void> = Promise.resolve()

  function count(bytes: number): void {
    heldBytes += bytes
    pending.count += bytes
  }

  function accept(frame: Int16Array): void {
    if (isDropped || frame.length === 0) return
    if (pending.count + frame.byteLength > MAX_PENDING_BYTES) return onOverflow()
    // A copy: the source uses its buffer again.
    chunks.push(new Uint8Array(frame.slice().buffer))
    count(frame.byteLength)
  }

  async function write(batch: readonly Uint8Array[]): Promise<void> {
    const bytes = batch.reduce((sum, chunk) => sum + chunk.length, 0)
    try {
      for (const piece of piecesOf(batch, bytes)) {
        if (isDropped) return
        await append(piece)
      }
    } finally {
      if (!isDropped) count(-bytes)
    }
  }

  /** Resolves when all that was accepted has been appended or dropped. Never rejects. */
  function flush(): Promise<void> {
    const batch = chunks
    chunks = []
    if (batch.length > 0) tail = tail.then(() => write(batch))
    return tail
  }

  /** Forgets what waits, and takes no more. True when there was any. */
  function drop(): boolean {
    const hadSound = heldBytes > 0
    isDropped = true
    chunks = []
    count(-heldBytes)
    return hadSound
  }

  return { accept, flush, drop }
}

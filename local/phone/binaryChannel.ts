/** The port on which the phone delivers the microphone's frames as binary messages. */
export interface BinaryMessage {
  captureId: string
  sequence: number
  capturedAt?: number
  level?: number
  sampleRate?: number
  channels?: number
  magic?: number
  /** One array a frame. */
  frames: Int16Array[]
}

/**
 * The fixed fields fill bytes 0 to 39, the last being the id's length at 36, so the id's own bytes
 * begin at 40.
 */
const HEADER_BYTES = 40
/**
 * Room for 2048 samples of two bytes. A shorter array leaves zeros at the end of its slot; a
 * longer one would run past it, so callers pass 2048 samples at most.
 */
const FRAME_BYTES = 4096

export function encodeBinaryMessage(message: BinaryMessage): ArrayBuffer {
  const { captureId, sequence, capturedAt = 0, level = 0, sampleRate = 16_000, channels = 1 } = message
  const id = new TextEncoder().encode(captureId)
  // Samples begin at the next multiple of 8 after the id: 5 id bytes end at 45, so start is 48.
  const start = Math.ceil((HEADER_BYTES + id.length) / 8) * 8
  const buffer = new ArrayBuffer(start + message.frames.length * FRAME_BYTES)
  const view = new DataView(buffer)
  view.setInt32(0, message.magic ?? 0x50434d31, true)
  view.setBigInt64(4, BigInt(sequence), true)
  view.setBigInt64(12, BigInt(capturedAt), true)
  view.setInt32(20, sampleRate, true)
  view.setInt32(24, channels, true)
  view.setFloat64(28, level, true)
  view.setInt32(36, id.length, true)
  new Uint8Array(buffer).set(id, HEADER_BYTES)
  for (const [index, samples] of message.frames.entries()) {
    for (const [position, sample] of samples.entries()) {
      view.setInt16(start + index * FRAME_BYTES + position * 2, sample, true)
    }
  }
  return buffer
}

export class FakeBinaryChannel {
  onmessage: ((event: { data: unknown }) => void) | null = null
  /** What the page has said, parsed. */
  readonly heard: { kind: string; captureId?: string; sequences?: number[] }[] = []
  agrees = true

  postMessage(text: string): void {
    const message = JSON.parse(text)
    this.heard.push(message)
    // The answer comes in a microtask, after postMessage has returned, and goes to whichever
    // onmessage is set by then.
    if (message.kind === 'bind' && this.agrees) queueMicrotask(() => this.deliver('bound'))
  }

  deliver(data: unknown): void {
    this.onmessage?.({ data })
  }
}

import { createPacedQueue } from '../queue/queue'
import type { PacedQueue, UplinkQueueOptions } from '../queue/queue'
import { steadyTimers } from '@/core/timers'

/** Takes frames on loan: their buffers may be used again at once. */
export interface UplinkQueue extends Omit<PacedQueue, 'enqueue'> {
  enqueue: (frame: ArrayBuffer | ArrayBufferView) => boolean
}

/** A copy of exactly the frame's bytes. */
export function copyBytes(frame: ArrayBuffer | ArrayBufferView): ArrayBuffer {
  if (frame instanceof ArrayBuffer) return frame.slice(0)
  const copy = new Uint8Array(frame.byteLength)
  copy.set(new Uint8Array(frame.buffer, frame.byteOffset, frame.byteLength))
  return copy.buffer
}

/** The paced uplink queue of the interface thread, for sound that no worker carries. */
export function createRuntimeAudioUplinkQueue(options: UplinkQueueOptions): UplinkQueue {
  const queue = createPacedQueue({ ...options, timers: steadyTimers })
  return { ...queue, enqueue: (frame) => queue.enqueue(copyBytes(frame)) }
}

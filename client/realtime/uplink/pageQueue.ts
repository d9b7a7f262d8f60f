import { createPacedQueue } from './queue'
import type { UplinkQueue, UplinkQueueOptions } from './queue'
import { steadyTimers } from './steadyTimers'

/** The paced uplink queue of the interface thread, for sound that no worker carries. */
export function createRuntimeAudioUplinkQueue(options: UplinkQueueOptions): UplinkQueue {
  return createPacedQueue({ ...options, timers: steadyTimers })
}

import { definePort } from '@/core/port'

/** Whoever may read captured frames away from the interface thread. */
export interface WorkletOwnerPort {
  /** Takes over the port and answers its number, or null to leave it with the caller. */
  attachAudioWorkletPort(port: MessagePort): number | null
  detachAudioWorkletPort(portId: number): void
}

export const workletOwnerPort = definePort<WorkletOwnerPort>({
  attachAudioWorkletPort: () => null,
  detachAudioWorkletPort: () => {},
})

/** What capture must know of the live task. */
export interface RunningTaskPort {
  /** The task is starting, running or resuming. */
  isTaskRunning(): boolean
}

export const runningTaskPort = definePort<RunningTaskPort>({ isTaskRunning: () => false })

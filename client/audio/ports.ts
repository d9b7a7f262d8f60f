import { definePort } from '@/core/port'

/** Whoever may read captured frames away from the interface thread. */
export interface WorkletPortOwner {
  /** Takes over the port and answers its number, or null to leave it with the caller. */
  attachAudioWorkletPort(port: MessagePort): number | null
  detachAudioWorkletPort(portId: number): void
}

export const workletPortOwner = definePort<WorkletPortOwner>({
  attachAudioWorkletPort: () => null,
  detachAudioWorkletPort: () => {},
})

/** What capture must know of the live task. */
export interface RunningTask {
  /** The task is starting, running or resuming. */
  isTaskRunning(): boolean
}

export const runningTask = definePort<RunningTask>({ isTaskRunning: () => false })

/** Diagnostics of the onboarding trial, open only while it runs. */
export interface NativeChunkTrace {
  traceOnboardingNativeChunk(capture: string, sequence: number, frames: number, sampleRate: number): void
}

export const nativeChunkTrace = definePort<NativeChunkTrace>({ traceOnboardingNativeChunk: () => {} })

/**
 * What a confirmed start and a confirmed resume have in common: take over what the service decided,
 * set the clock, and let the sound flow.
 */
import type { TaskClock } from '../clock'
import type { AudioEvidence } from '../sound/audioEvidence'
import type { TaskCapture } from '../sound/capture'
import type { TaskResponse } from '../types'

export interface TaskRunOptions {
  applyParagraphPolicy(policy: unknown): void
  applyResolvedModel(response: TaskResponse): void
  demotePipeline(): void
  evidence: AudioEvidence
  clock: TaskClock
  /** Makes this task the receiver of captured frames. */
  receiveFrames(): void
  capture: TaskCapture
}

export type RunTask = (activation: 'start' | 'resume', response: TaskResponse) => Promise<void>

export function createTaskRun(options: TaskRunOptions): RunTask {
  return async function runTask(activation, response) {
    options.applyParagraphPolicy(response.paragraphSegmentationPolicy)
    options.applyResolvedModel(response)
    options.demotePipeline()
    options.evidence.begin(activation, response.audioDiagnosticsVersion)
    options.clock.syncElapsedTime(response.elapsedTime)
    options.clock.startTimer(response.remainingTime)
    options.receiveFrames()
    await options.capture.run()
  }
}

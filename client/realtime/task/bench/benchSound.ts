/** The sound of a running task, without a microphone: whoever measures delivers the frames. */
import type { AudioFrameListener } from '@/audio'
import { createSoundPath, type SoundPathOptions } from '../sound/taskSound'
import { createTaskState } from '../status'

export interface BenchSoundOptions extends Pick<SoundPathOptions, 'socket' | 'pushToRecording'> {
  model: string
}

/**
 * Resolves to a function that plays the part of the microphone: each call hands one frame to the
 * sound path as if it had just been captured.
 */
export async function openBenchSound({ model, ...options }: BenchSoundOptions): Promise<AudioFrameListener> {
  const task = createTaskState()
  // Both setters below add to this one list, so a delivered frame reaches the observation and data
  // listeners in the order they were set. A null can be among them, which is why the call is
  // optional.
  const listeners: (AudioFrameListener | null)[] = []
  let captureMode: 'legacy' | 'stable_v1' = 'legacy'
  const sound = createSoundPath({
    ...options,
    task,
    audio: {
      getRecordingState: 'RECORDING',
      startRecording: async () => {},
      resumeRecording: async () => {},
      pauseRecording: () => {},
      stopRecording: () => {},
      setRealtimePcmCaptureMode(mode) {
        // Every mode is accepted and then reported back, so the path gets the capture mode it
        // asked for.
        captureMode = mode
        return true
      },
      getRealtimePcmCaptureMode: () => captureMode,
      setRealtimePcmCaptureObservationListener: (listener) => void listeners.push(listener),
      setAudioDataListener: (listener) => void listeners.push(listener),
    },
    activeModel: () => model,
    languagePairs: () => ['en-zh', 'zh-en'],
    refreshFeatureFlags: async () => {},
    onSoundLost: () => {},
  })
  sound.receiveFrames()
  // Awaited before the task is marked as running, so no frame can be delivered until the pipeline
  // for this model is settled.
  await sound.pipeline.freezeCapturePipelineForTask(model)
  // No service starts this task, so its id and status are set by hand; the evidence begins under
  // the same id, 1.
  task.currentTaskId.value = 1
  task.taskStatus.value = 'running'
  sound.evidence.begin('start', 1)
  return (frame, meta) => {
    for (const listener of listeners) listener?.(frame, meta)
  }
}

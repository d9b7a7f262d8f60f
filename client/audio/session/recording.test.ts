/*
 * Checks that a phone's microphone goes back when a stop overtakes a start or resume still waiting
 * for the task audio. The stub holds that wait open until the test lets it go, after the stop.
 */
import { expect, it, vi } from 'vitest'
import { createCaptureState } from '../state'
import { createRecording, type RecordingNeeds } from './recording'

it.each(['startRecording', 'resumeRecording'] as const)(
  'gives a phone its microphone back when a stop comes during %s',
  async (begin) => {
    const state = createCaptureState()
    Object.assign(state, { deviceState: 'READY', nativeOwnerActive: true, microphoneEnabled: true })
    state.recordingState = begin === 'resumeRecording' ? 'PAUSED' : 'IDLE'
    let allow = (): void => {}
    const usages: string[] = []
    const needs = {
      coordinator: { cancel: vi.fn() },
      pipeline: { disposeCaptureNode: vi.fn() },
      taskAudio: {
        useForTask: () => {
          usages.push('task')
          return new Promise<void>((resolve) => (allow = resolve))
        },
        dropTaskUsage: () => void usages.push('none'),
        releaseAndroidTaskAudio: vi.fn(),
      },
      idle: { restoreMicrophoneAfterConflict: async () => {} },
    }
    const recording = createRecording(state, needs as unknown as RecordingNeeds)

    const beginning = recording[begin]()
    await vi.waitFor(() => expect(usages).toEqual(['task']))
    recording.stopRecording()
    allow()
    await expect(beginning).rejects.toThrow()
    expect(state.recordingState).toBe('IDLE')
    // During a start the state is still IDLE, so the abort listener alone drops the usage. During
    // a resume endRecording drops it once more, hence the look at the last entry.
    expect(usages.at(-1)).toBe('none')
  },
)

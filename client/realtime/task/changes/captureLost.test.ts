/*
 * Checks when an audio conflict pauses the task, by sending the real window event to
 * watchAudioConflicts with a real task state and a mocked pause. The two flags are read through
 * functions, so the steps change them between events. The steps build on one another: status,
 * flags and call counts carry over, so their order matters.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { createTaskState } from '../status'
import { watchAudioConflicts } from './captureLost'

it('pauses for another application only a running task, and explains it once it has paused', async () => {
  const task = createTaskState()
  const pauseTransTask = vi.fn(async () => true)
  const explain = vi.fn()
  let isPreparingVoice = false
  let isInputLost = false
  const scope = effectScope()
  // The watcher removes its window listener when its scope is disposed, so it needs one here;
  // stopping it at the end keeps the listener from outliving the test.
  scope.run(() =>
    watchAudioConflicts({
      task,
      isPreparingVoice: () => isPreparingVoice,
      isInputLost: () => isInputLost,
      pauseTransTask,
      explain,
    }),
  )
  onTestFinished(() => scope.stop())
  const interrupt = async (reason: string): Promise<void> => {
    window.dispatchEvent(new CustomEvent('audioConflict', { detail: { reason } }))
    // The explanation follows an awaited pause, so it comes only after the dispatch has returned;
    // this wait lets it happen before the expectations run.
    await nextTick()
  }

  // The first event finds no running task, and the second a running one whose voice is still being
  // prepared. Neither may pause.
  await interrupt('audio_input_interrupted')
  task.taskStatus.value = 'running'
  isPreparingVoice = true
  await interrupt('audio_input_interrupted')
  expect(pauseTransTask).not.toHaveBeenCalled()
  expect(explain).not.toHaveBeenCalled()

  // The voice is still being prepared, but this reason counts as lasting and pauses all the same.
  await interrupt('audio_input_interrupted_timeout')
  expect(explain).toHaveBeenCalledOnce()
  expect(pauseTransTask).toHaveBeenCalledWith({
    reason: 'audio_conflict_other_audio_app',
    properties: { audio_conflict_reason: 'audio_input_interrupted_timeout' },
  })

  // A share that has ended says so only once.
  isInputLost = true
  // The short interruption that was ignored before now counts, because the input is lost. The
  // mocked pause leaves the status at 'running', so a second explanation is possible.
  await interrupt('audio_input_interrupted')
  expect(explain).toHaveBeenCalledTimes(2)
})

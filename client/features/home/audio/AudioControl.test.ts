/*
 * Mounts the audio control over a fake task and reads its buttons back as text. Tests move the
 * task to a status, let the screen settle, then compare the labels or press one and look at the
 * calls. They cover which actions each status offers, presses that come too early, failing starts
 * and the source panel. The fake task is shared by the module, so it is reset before each drawing.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createPhone } from '../../../../local/phone'
import { toast } from '@/kit/toast'
import { useUiStore } from '@/core/ui'
import { watchAndroidUiForeground } from '@/core/platform'
import { connectPort } from '@/core/port'
import { TransError, TransErrorType } from '@/realtime/notices'
import type { TaskStatus } from '@/realtime/task'
import { presentationPort } from '../ports'
import { fakeTask, moveTo, resetTask } from '../testing/fakeTask'
import { draw, type Screen, settle } from '../testing/screen'
import AudioControl from './AudioControl.vue'

// Only the store is replaced; the module's other exports stay real.
vi.mock(import('@/realtime/task'), async (original) => ({
  ...(await original()),
  useTransRecordStore: (() => fakeTask) as never,
}))

const START = 'Start Translation'
const PAUSE = 'Pause Translation'
const RESUME = 'Resume Translation'
const END = 'End Translation'
const SOURCE = 'audio src · Select Audio Source'

let screen: Screen
beforeEach(async () => {
  localStorage.clear()
  // Only the performance clock is faked. It stands still until a test advances it, which makes the
  // waiting time after a change exact, while ordinary timers run on.
  vi.useFakeTimers({ toFake: ['performance'] })
  resetTask()
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // There is no microphone here, and the notice of that would outlive the test.
  vi.spyOn(toast, 'error').mockReturnValue({ close: () => {} })
  screen = await draw(AudioControl)
})
afterEach(() => {
  screen.close()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

// Each row pairs a status with the labels expected after the source button. 'resuming' has Pause
// in brackets here; the next test sets `canPause` for the same status and expects it plain.
it.each<[TaskStatus, string[]]>([
  ['idle', [START]],
  ['starting', [`[${START}]`]],
  ['running', [PAUSE, END]],
  ['pausing', [`[${PAUSE}]`, END]],
  ['paused', [RESUME, END]],
  ['resuming', [`[${PAUSE}]`, END]],
  ['stopping', [`[${PAUSE}]`, `[${END}]`]],
])('offers what can be done while the task is %s', async (status, buttons) => {
  moveTo(status)
  await settle()
  expect(screen.buttons()).toEqual([SOURCE, ...buttons])
})

it('offers Pause also in the middle of a try to replace a lost line', async () => {
  moveTo('resuming')
  fakeTask.canPause = true
  await settle()
  expect(screen.buttons()).toEqual([SOURCE, PAUSE, END])
  await screen.press(PAUSE)
  expect(fakeTask.pauseTransTask).toHaveBeenCalledOnce()
})

it('keeps its last picture while the Android app is behind others', async () => {
  const { app, install, remove } = createPhone('android')
  install()
  // The watcher is started after the fake phone is installed, so that it follows that phone's app
  // state.
  const stop = watchAndroidUiForeground()
  await settle()
  app.setActive(false)
  await settle()
  moveTo('running')
  await settle()
  // The task runs already, yet the old Start button stays until the app is in front again.
  expect(screen.buttons()).toEqual([SOURCE, START])
  app.setActive(true)
  await settle()
  expect(screen.buttons()).toEqual([SOURCE, PAUSE, END])
  stop()
  remove()
})

it('pauses, resumes with fresh keywords, and only asks before the end', async () => {
  moveTo('running')
  await settle()
  await screen.press(PAUSE)
  // The empty argument list is part of the check: the click event must not leak through as an
  // argument.
  expect(fakeTask.pauseTransTask).toHaveBeenCalledWith()
  moveTo('paused')
  await settle()
  await screen.press(RESUME)
  expect(fakeTask.resumeTransTask).toHaveBeenCalledWith('refresh', 'task_resume', 'audio_control')
  await screen.press(END)
  expect(useUiStore().showStopTransConfirmModal).toBe(true)
  // End only opens the confirmation; the task itself is not stopped here.
  expect(fakeTask.stopTransTask).not.toHaveBeenCalled()
})

it('takes a second press on Start for no pause and no end, and hears who goes on to End by keys', async () => {
  await screen.press(START)
  for (const status of ['starting', 'running'] as const) {
    // Two seconds pass before each status, 4000 ms in all since Start was pressed. Pause is
    // refused all the same, so the wait counts from the change of buttons and not from the first
    // press.
    vi.advanceTimersByTime(2000)
    moveTo(status)
    await settle()
  }
  await screen.press(PAUSE)
  // Browsers give a pointer click a detail of 1 and a click made by keys a detail of 0. This one
  // therefore counts as a pointer's and must not open the confirmation yet.
  screen.find(`[aria-label="${END}"]`)!.dispatchEvent(new MouseEvent('click', { detail: 1 }))
  expect([fakeTask.pauseTransTask.mock.calls, useUiStore().showStopTransConfirmModal]).toEqual([[], false])
  await screen.press(END)
  expect(useUiStore().showStopTransConfirmModal).toBe(true)
  // With 501 ms more on the clock the same press on Pause is heard.
  vi.advanceTimersByTime(501)
  await screen.press(PAUSE)
  expect(fakeTask.pauseTransTask).toHaveBeenCalledOnce()
})

it('hears at once who presses Resume again after it has failed', async () => {
  moveTo('paused')
  await settle()
  await screen.press(RESUME)
  // The clock does not move between the failure and the second press, so a Resume that has come
  // back must answer without any wait.
  for (const status of ['resuming', 'paused'] as const) {
    moveTo(status)
    await settle()
  }
  await screen.press(RESUME)
  expect(fakeTask.resumeTransTask).toHaveBeenCalledTimes(2)
})

describe('a start', () => {
  it('shows at once that it is on its way, is asked for once, and again as soon as it was cancelled', async () => {
    // The promise never settles, as with a start that hangs. The button must therefore be freed by
    // the return to 'idle' and not by the end of the call.
    fakeTask.startTransTask.mockImplementation(() => {
      moveTo('starting')
      return new Promise(() => {})
    })
    const button = screen.find(`[aria-label="${START}"]`)!
    // Both clicks come before the screen can redraw, so the second still meets the old button and
    // must be dropped by the control itself.
    button.click()
    button.click()
    await settle()
    expect(screen.buttons()).toEqual([SOURCE, `[${START}]`])
    expect(fakeTask.startTransTask).toHaveBeenCalledOnce()
    moveTo('idle')
    await settle()
    expect(screen.buttons()).toEqual([SOURCE, START])
  })

  it('that lacks an audio source says so and opens the choice', async () => {
    const warning = vi.spyOn(toast, 'warning').mockReturnValue({ close: () => {} })
    // The error's type marks a missing choice rather than a breakdown, so its message appears as a
    // warning and the source panel opens.
    const failure = new TransError(TransErrorType.NOT_CHOOSE_DEVICE_WARNING, 'Please select an audio source')
    fakeTask.startTransTask.mockRejectedValue(failure)
    await screen.press(START)
    expect(warning).toHaveBeenCalledWith('Please select an audio source')
    expect(screen.find('.audio-source')?.getAttribute('aria-expanded')).toBe('true')
  })

  it('in presentation mode configures a share first, unless there is one', async () => {
    const openStartDialog = vi.fn<() => void>()
    // In this mode Start leads to the dialog while no session exists, and the task stays
    // untouched.
    fakeTask.speechShareModeEnabled = true
    connectPort(presentationPort, { openStartDialog })
    await screen.press(START)
    expect(openStartDialog).toHaveBeenCalledOnce()
    expect(fakeTask.startTransTask).not.toHaveBeenCalled()

    // With a session in place the same press starts the task directly.
    connectPort(presentationPort, { session: () => ({ hostTaskId: 1 }) })
    await screen.press(START)
    expect(fakeTask.startTransTask).toHaveBeenCalledWith()
    // The port outlives the test, so the session is taken away again for those that follow.
    connectPort(presentationPort, { session: () => null })
  })
})

it('keeps the source open for presses on the mode controls, and closes it by others and by Escape', async () => {
  const modes = document.body.appendChild(document.createElement('i'))
  // Becomes the attribute `data-desktop-mode-switcher`, by which the source trigger recognises
  // controls that keep its panel open.
  modes.dataset.desktopModeSwitcher = ''
  const press = (target: HTMLElement): boolean =>
    target.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  const isOpen = async (): Promise<boolean> => {
    await settle()
    return screen.find('.audio-source')?.getAttribute('aria-expanded') === 'true'
  }
  await screen.press(SOURCE)
  press(modes)
  expect(await isOpen()).toBe(true)
  // The body lies outside both the trigger and the exempt controls, so this press dismisses the
  // panel.
  press(document.body)
  expect(await isOpen()).toBe(false)

  await screen.press(SOURCE)
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  expect(await isOpen()).toBe(false)
  // Escape gives the focus back to the trigger, so that keyboard users keep their place.
  expect(document.activeElement).toBe(screen.find('.audio-source'))
  modes.remove()
})

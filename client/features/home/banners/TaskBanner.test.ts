/*
 * Draws the banner over a fake task and a fake time of the last answer, then reads which buttons
 * it offers. One test follows a pause from its dialog to the resume, the other measures how long a
 * start may stay silent before Cancel appears.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { useUiStore } from '@/core/ui'
import { fakeTask, moveTo, resetTask } from '../testing/fakeTask'
import { draw, type Screen, settle } from '../testing/screen'
import TaskBanner from './TaskBanner.vue'

vi.mock(import('@/realtime/task'), async (original) => ({
  ...(await original()),
  useTransRecordStore: (() => fakeTask) as never,
}))
/**
 * An object, because the mock factory is hoisted above this line; it reads the field only when
 * getHeardAt is called.
 */
const line = { heardAt: 0 }
vi.mock(import('@/core/http'), async (original) => ({
  ...(await original()),
  getHeardAt: () => line.heardAt,
}))

let screen: Screen
beforeEach(async () => {
  resetTask()
  screen = await draw(TaskBanner)
})
afterEach(() => screen.close())

it('stays when the dialog that explained the pause is closed, and leads on', async () => {
  const ui = useUiStore()
  const offers = async (): Promise<string[]> => (await settle(), screen.buttons())
  // One that the person has asked for needs no warning.
  moveTo('paused')
  expect(await offers()).toEqual([])
  // The banner has to wait while the dialog is open; closing it is what brings the offer.
  ui.$patch({ showAutoPauseModal: true, showAutoPauseModalInfo: 'No network' })
  expect(await offers()).toEqual([])
  ui.showAutoPauseModal = false
  expect(await offers()).toEqual(['Resume Translation'])
  fakeTask.resumeTransTask.mockImplementation(async () => moveTo('resuming'))
  await screen.press('Resume Translation')
  // The banner fades, and the second half of a double click still meets its button.
  await screen.press('Resume Translation')
  expect(fakeTask.resumeTransTask).toHaveBeenCalledOnce()
})

it('says that a start gets no answer, but not while answers come slowly', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const isTold = async (afterMs: number): Promise<boolean> => {
    await vi.advanceTimersByTimeAsync(afterMs)
    return screen.buttons().includes('Cancel')
  }
  moveTo('starting')
  expect(await isTold(5000)).toBe(false)
  // Silence counts from the last answer, not from the start: 5 s after it nothing is said, 7 s
  // after it Cancel is there, although the start is by then 12 s old.
  line.heardAt = performance.now()
  expect(await isTold(5000)).toBe(false)
  expect(await isTold(2000)).toBe(true)
})

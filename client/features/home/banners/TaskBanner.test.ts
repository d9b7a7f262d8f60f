import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useUiStore } from '@/core/ui'
import { fakeTask, moveTo, resetTask } from '../testing/fakeTask'
import { draw, type Screen, settle } from '../testing/screen'
import TaskBanner from './TaskBanner.vue'

vi.mock(import('@/realtime/task'), async (original) => ({
  ...(await original()),
  useTransRecordStore: (() => fakeTask) as never,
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

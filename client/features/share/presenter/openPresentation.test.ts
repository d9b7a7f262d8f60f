/*
 * Runs the marking code in an effect scope that plays the window, over a reactive task and a fake
 * `navigator.locks`, and asks after each change whether task 7 counts as open.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, nextTick, reactive } from 'vue'
import { isPresentationOpen, markOpenPresentation } from './openPresentation'

const task = reactive({
  taskStatus: 'running',
  speechShareModeEnabled: true,
  currentTaskId: 7 as number | null,
})
vi.mock('@/realtime/task', () => ({ useTransRecordStore: () => task }))

/** One set of locks for all windows. */
function fakeLocks(): void {
  // Shared by `request` and `query`: a lock is listed from its request until its work resolves, so
  // the holder decides when it goes.
  const held: { name: string }[] = []
  const request = async (name: string, _options: object, work: () => Promise<void>): Promise<void> => {
    const lock = { name }
    held.push(lock)
    await work()
    held.splice(held.indexOf(lock), 1)
  }
  vi.stubGlobal('navigator', { locks: { request, query: async () => ({ held }) } })
  onTestFinished(() => void vi.unstubAllGlobals())
}

it('counts a paused presentation as open until its task or its window ends', async () => {
  fakeLocks()
  const found: boolean[] = []
  const look = async (): Promise<void> => {
    // Vue's watchers need a tick to react to the change before the locks are asked.
    await nextTick()
    found.push(await isPresentationOpen(7))
  }
  const page = effectScope()
  page.run(markOpenPresentation)
  task.taskStatus = 'paused'
  await look()
  page.stop()
  await look()
  effectScope().run(markOpenPresentation)
  await look()
  Object.assign(task, { taskStatus: 'idle', currentTaskId: null })
  await look()
  expect(found).toEqual([true, false, true, false])
})

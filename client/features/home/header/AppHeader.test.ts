/*
 * Draws the header over a fake task and watches how it asks for the remaining credit: regularly
 * while a meeting runs, and without consequences for the page when the service refuses. Signing in
 * goes through the real account store with a made-up token.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useAuthStore } from '@/core/account'
import { fakeInterface, fakeService, ok, refused, tokenOf } from '@/core/http/testing/fakeService'
import { useUserTimeCreditStore } from '@/realtime/usage'
import { fakeTask, moveTo, resetTask } from '../testing/fakeTask'
import { draw, type Screen, settle } from '../testing/screen'
import AppHeader from './AppHeader.vue'

vi.mock(import('@/realtime/task'), async (original) => ({
  ...(await original()),
  useTransRecordStore: (() => fakeTask) as never,
}))
vi.mock(import('./AssistantEntry.vue'), () => ({ default: (() => null) as never }))

let screen: Screen
beforeEach(async () => {
  resetTask()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  screen = await draw(AppHeader)
})
afterEach(() => {
  // Closed first, so that what the header clears on leaving still meets the timers it was set
  // with.
  screen.close()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

async function become(id: number): Promise<void> {
  const token = tokenOf({ id, region: 'global' })
  useAuthStore().syncCredentials({ version: 1, token, userId: String(id), region: 'global' })
  await settle()
}

it('keeps what is left true while a meeting uses it up', async () => {
  const ask = vi.fn<() => Promise<boolean>>(async () => true)
  Object.assign(useUserTimeCreditStore(), { getUserCreditStatistics: ask })
  await become(1)
  // Only intervals are faked; promises and timeouts run on, so waiting for the screen still works.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const askedWhile = async (status: 'running' | 'idle'): Promise<number> => {
    // Cleared before the status changes, so a request caused by the change itself would count too.
    ask.mockClear()
    moveTo(status)
    await settle()
    vi.advanceTimersByTime(10 * 60_000)
    return ask.mock.calls.length
  }
  // Ten minutes give ten requests, one a minute, and none once the task is idle.
  expect([await askedWhile('running'), await askedWhile('idle')]).toEqual([10, 0])
})

it('leaves a meeting in an organisation alone that refuses to say what is left', async () => {
  const { workspace } = fakeInterface()
  let isMember = true
  fakeService(({ url }) =>
    isMember || !url?.endsWith('/statistics') ? ok({ totalUsedTime: 1 }) : refused(5010),
  )
  await become(1)
  // The first load has to succeed before membership ends, or the refusal would meet that one
  // instead of the request made during the meeting.
  await vi.waitFor(() => expect(useUserTimeCreditStore().isInitialized).toBe(true))
  isMember = false
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  moveTo('running')
  await settle()
  vi.advanceTimersByTime(60_000)
  vi.useRealTimers()
  await vi.waitFor(() => expect(useUserTimeCreditStore().loadFailed).toBe(true))
  // The refusal shows in loadFailed alone; the page of the organisation must not be replaced in
  // mid-meeting.
  expect(workspace.notFound).not.toHaveBeenCalled()
})

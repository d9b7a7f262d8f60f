/*
 * Runs the real store on a fake clock against answers kept by route, so that polling, notices and
 * changes are tested as they work together. `open` starts the store and lets its first load
 * deliver version 1; a test then swaps entries of `answers` and moves the clock with `pass`. The
 * table at the end needs no store and checks the reading of the view's shapes.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { createApp } from 'vue'
import { BusinessError } from '@/core/http'
import { useKeywordAssistantStore } from '../live/store'
import { createAssistantFixture, later, pass, refuse, signInAs } from '../testing/assistantFixture'
import { hasMemory, personalizationOverviewLines } from './memory'
import PersonalizationCard from './PersonalizationCard.vue'
import { usePersonalizationStore } from './store'

const READ = 'GET /user/personalization'
const PATCH = 'PATCH /user/personalization'
/**
 * Gives a responder, hence `version(1)()` where a test needs the answer itself. It names no
 * capabilities, so `pauseKeepsHistory` is false.
 */
const version = (learningEventVersion: number) => () => ({
  enabled: true,
  includeInContext: true,
  learningEventVersion,
})

async function open() {
  const fixture = createAssistantFixture({ [READ]: version(1) })
  const store = usePersonalizationStore()
  store.start()
  await pass()
  // The load made by `start` is left out of the count.
  return { ...fixture, store, loads: () => fixture.sent(READ).length - 1 }
}

it('asks every 15 s after a task until something was learned, and says so once', async () => {
  const { store, answers, loads } = await open()
  store.onTaskCompleted(1, 7)
  await pass(10_000)
  // Neither the same task again nor one of user 8 may restart the wait. Had one done so, the first
  // poll would come at 25 s instead of 15 s.
  store.onTaskCompleted(1, 7)
  store.onTaskCompleted(2, 8)
  await pass(5000)
  expect([loads(), store.notice]).toEqual([1, ''])
  answers[READ] = version(2)
  await pass(15_000)
  expect(store.notice).toMatch(/updated/i)
  // The poll at 30 s found version 2, above the baseline of 1, which ended the round. The notice
  // has gone after its default 5 s.
  await pass(200_000)
  expect([loads(), store.notice]).toEqual([2, ''])
})

it('asks ever more rarely while the service fails, and gives up after three minutes', async () => {
  const { store, answers } = await open()
  const begin = Date.now()
  const seconds: number[] = []
  answers[READ] = () => {
    seconds.push((Date.now() - begin) / 1000)
    refuse()
  }
  store.onTaskCompleted(1, 7)
  await pass(600_000)
  // The waits are 15, 30 and 60 s. The next would be 120 s and end at 225 s, past the deadline of
  // 180 s, so the timer is cut short there and stops the round instead of loading.
  expect([seconds, store.available, store.contextEnabled]).toEqual([[15, 45, 105], false, false])
})

it('gives way to a keyword notice and comes back after it', async () => {
  const { store, answers } = await open()
  const keywords = useKeywordAssistantStore()
  answers[READ] = version(2)
  await store.refresh()
  // The notice on show is taken down but stays due, and returns once the keyword notice has ended,
  // here between 4.9 and 5.1 s later.
  keywords.activate(1)
  keywords.receiveApplied({ taskId: 1, serverNow: 0, nextAppliedAt: 0 })
  await pass(4900)
  expect(store.notice).toBe('')
  await pass(200)
  expect(store.notice).not.toBe('')
})

it('waits while offline, and announces nothing that was learned meanwhile', async () => {
  const { store, answers, loads } = await open()
  // Set before the event is sent, because the store's listener reads `navigator.onLine` at once.
  const isOnline = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  store.onTaskCompleted(1, 7)
  window.dispatchEvent(new Event('offline'))
  await pass(60_000)
  answers[READ] = version(2)
  isOnline.mockReturnValue(true)
  window.dispatchEvent(new Event('online'))
  await pass()
  expect([loads(), store.view?.learningEventVersion, store.notice]).toEqual([1, 2, ''])
})

it('stops asking after the sign-in was refused, until Retry or another user', async () => {
  const { store, answers, loads } = await open()
  answers[PATCH] = () => Promise.reject(new BusinessError('no', { businessCode: 5013 }))
  expect(await store.setIncludeInContext(false)).toBe(false)
  // The refused change has blocked loading, so this sends nothing and the count stays 0. `retry`
  // lifts the block for one more request, whose refusal sets it again.
  await store.refresh()
  expect([loads(), store.view, store.available]).toEqual([0, null, false])
  answers[READ] = () => Promise.reject(new BusinessError('no', { businessCode: 5013 }))
  await store.retry()
  expect([loads(), store.available]).toEqual([1, false])
  answers[READ] = version(1)
  signInAs(8)
  await pass()
  expect([loads(), store.available]).toEqual([2, true])
})

it('lets a screen reader finish its sentence before it hears that the settings are missing', async () => {
  const { store, answers, pinia } = await open()
  answers[READ] = refuse
  await store.refresh()
  const host = document.createElement('div')
  const app = createApp(PersonalizationCard, { compact: true }).use(pinia)
  app.mount(host)
  onTestFinished(() => app.unmount())
  // Read right after mounting, with no time passed. A `status` region is announced politely, after
  // the current speech, where an `alert` would interrupt.
  expect(host.querySelector('[role=status]')?.textContent).toContain('Could not load')
})

it('makes one change at a time, which no older load overwrites', async () => {
  const { store, answers, sent } = await open()
  const [load, change] = [later(), later()]
  Object.assign(answers, { [READ]: load.respond, [PATCH]: change.respond })
  void store.refresh()
  expect(await store.setGenerationEnabled(false)).toBe(false)
  void store.setIncludeInContext(false)
  expect([await store.enable(), store.includeInContext, store.contextPending]).toEqual([false, true, true])
  // The overtaken load is followed by a fresh one. This answer never comes, so the last check sees
  // what the change left behind and not the result of that fresh load.
  answers[READ] = later().respond
  await change.give({ enabled: true, includeInContext: false })
  await load.give(version(1)())
  expect([sent(PATCH), store.includeInContext]).toEqual([[{ includeInContext: false }], false])
})

const sections = [
  {
    items: [
      { id: 'a', content: ' A ' },
      { id: 'b', content: 'B' },
    ],
  },
  { items: [{ id: 'c', content: 'C' }] },
]

// The padded ' A ' shows that lines are trimmed, and the '\r\n' that Windows line ends leave
// nothing behind.
it.each([
  [{ sections, overview: { items: ['c', 'gone', 'a'] } }, true, ['C', 'A']],
  [{ sections: [{ items: [] }], text: 'unused' }, false, []],
  [{ sections, summaryMarkdown: ' ' }, false, []],
  [{ text: '- one\r\n  * two\n\n•three' }, true, ['one', 'two', '•three']],
  [null, false, []],
])('finds the memory and its overview in %j', (view, isThere, lines) => {
  expect([hasMemory(view), personalizationOverviewLines(view)]).toEqual([isThere, lines])
})

/*
 * Runs the progress composable against a scripted service whose answers are used up in order. Each
 * test creates it in an effect scope, which afterEach stops so that its listeners and timer do not
 * reach the next test. The wait for the service's return is replaced by a set of callbacks that a
 * test can call itself.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { type FakeAnswer, fakeService, ok, refused } from '@/core/http/testing/fakeService'
import { SETUP_TASKS } from './setupTasks'
import { useEnterpriseSetupProgress } from './useEnterpriseSetupProgress'

/**
 * Hoisted because the mock factory below is moved above the imports and needs this set.
 */
const waiting = vi.hoisted(() => new Set<() => void>())
vi.mock(import('@/core/http/serviceReturn'), async (original) => ({
  ...(await original()),
  watchServiceReturn(onReturn) {
    waiting.add(onReturn)
    return () => void waiting.delete(onReturn)
  },
}))

const done = (...completedTasks: string[]) => ok({ completedTasks })
const accountId = ref(501)
let scope: ReturnType<typeof effectScope>
const track = () => scope.run(() => useEnterpriseSetupProgress(accountId))!

beforeEach(() => {
  setActivePinia(createPinia())
  accountId.value = 501
  scope = effectScope()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  scope.stop()
  vi.restoreAllMocks()
})

it('never takes a step back, and stops asking once all are done', async () => {
  const service = fakeService(
    ok({}),
    done('viewUsage', 'new', 'firstTask'),
    done(),
    refused(1),
    done(...SETUP_TASKS),
  )
  const progress = track()
  const seen = []
  // Creation has already started a read, which the first refresh joins. The four rounds therefore
  // use up four answers: no list, two known steps with a strange one, an empty list and a refusal.
  for (let read = 0; read < 4; read++) {
    await progress.refresh()
    seen.push(`${progress.status.value} ${progress.completed.value.join()}`)
  }
  expect(seen).toEqual(['error ', ...Array.from({ length: 3 }, () => 'ready firstTask,viewUsage')])
  window.dispatchEvent(new Event('focus'))
  await vi.waitUntil(() => progress.completed.value.length === SETUP_TASKS.length)
  window.dispatchEvent(new Event('focus'))
  // One turn of the event loop gives a request set off by the second focus time to show in the
  // count.
  await new Promise((resolve) => setTimeout(resolve))
  expect(service.calls).toHaveLength(5)
})

it('reports a step once, and not into the next organisation', async () => {
  let answerLate: ((answer: FakeAnswer) => void) | undefined
  const service = fakeService(done(), () => new Promise((resolve) => (answerLate = resolve)), done())
  const progress = track()
  await progress.refresh()
  const twice = Promise.all([progress.acknowledge('viewUsage'), progress.acknowledge('viewUsage')])
  // The report must have reached the service before the account changes, or its late answer would
  // not be put to the test.
  const answer = await vi.waitUntil(() => answerLate)
  accountId.value = 502
  await progress.refresh()
  answer(done('viewUsage'))
  expect([await twice, progress.completed.value]).toEqual([[false, false], []])
  expect(service.calls.map(({ method }) => method)).toEqual(['get', 'put', 'get'])
})

it('comes by itself once the service can be reached again', async () => {
  fakeService({ status: 503 }, done('viewUsage'))
  const progress = track()
  await vi.waitUntil(() => waiting.size > 0)
  for (const goOn of waiting) goOn()
  await vi.waitFor(() => expect(progress.completed.value).toEqual(['viewUsage']))
  expect(waiting.size).toBe(0)
})

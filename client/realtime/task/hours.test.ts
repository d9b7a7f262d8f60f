/*
 * Two endurance checks of the interpretation task, run on fake time so that hours pass in moments.
 * The first lets an hour of sound go out and compares the array buffer memory before and after.
 * The second notes the timers and open listeners after one plain task, plays another through
 * pauses, lost lines and draining servers, and expects the same state again. Both take a reading
 * after a warm-up, so what is set up once is not counted as a leak.
 */
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createTaskFixture, type TaskFixture } from './testing/taskFixture'

const MINUTE_MS = 60_000
const HOUR_MS = 60 * MINUTE_MS
const FRAME_MS = 1000
const FRAME_BYTES = 4096
const FRAMES_AN_HOUR = HOUR_MS / FRAME_MS

let fixture: TaskFixture

beforeEach(async () => {
  vi.useFakeTimers()
  fixture = await createTaskFixture()
  fixture.microphone.frameMs = FRAME_MS
})
afterEach(async () => {
  await fixture.dispose()
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

function measureMemory(): number {
  // The flag acts on contexts made after it is set, so `gc` is fetched from a new one.
  setFlagsFromString('--expose-gc')
  const collect = runInNewContext('gc') as () => void
  // Buffers are given back one collection after the arrays that looked at them.
  for (let round = 0; round < 3; round += 1) collect()
  return process.memoryUsage().arrayBuffers
}

it.each([
  ['the page', '1.0'],
  ['the worker', '1.1'],
])('keeps nothing of the sound that %s has sent', async (_, model) => {
  fixture.service.model = model
  await fixture.start()
  // A quarter of an hour first, so that buffers which fill once are already in `before`.
  await fixture.run(HOUR_MS / 4)
  const before = measureMemory()
  await fixture.run(HOUR_MS)
  // 3600 frames of 4096 bytes make 14,745,600 bytes; growth must stay below a third, 4,915,200.
  expect(measureMemory() - before).toBeLessThan((FRAMES_AN_HOUR * FRAME_BYTES) / 3)
})

/** Types of the listeners that were added since, and not taken back, where they would outlive a task. */
function watchListeners(): () => string[] {
  const open = new Map<EventListenerOrEventListenerObject, string>()
  for (const target of [window, document]) {
    // Bound before the spies take their place, or the mocks would call themselves.
    const [add, remove] = [target.addEventListener.bind(target), target.removeEventListener.bind(target)]
    vi.spyOn(target, 'addEventListener').mockImplementation((type, listener, options) => {
      open.set(listener, type)
      // An abort removes a listener without a call to `removeEventListener`, so the signal is
      // watched too.
      if (typeof options === 'object') options.signal?.addEventListener('abort', () => open.delete(listener))
      add(type, listener, options)
    })
    vi.spyOn(target, 'removeEventListener').mockImplementation((type, listener, options) => {
      open.delete(listener)
      remove(type, listener, options)
    })
  }
  return () => [...open.values()]
}

async function playTask(interruptions: (() => Promise<void>)[]): Promise<void> {
  await fixture.start()
  for (const interrupt of interruptions) {
    await interrupt()
    await fixture.run(MINUTE_MS)
    expect(fixture.store.taskStatus).toBe('running')
  }
  const stopping = fixture.store.stopTransTask()
  // The stop settles as the fake clock moves; awaiting it first would hang.
  await fixture.run(MINUTE_MS)
  await stopping
}

it('takes back every timer and listener, whatever a task went through', async () => {
  const { service } = fixture
  const plainAnswer = service.running.bind(service)
  service.running = (taskId) => ({ ...plainAnswer(taskId), audioDiagnosticsVersion: 1 })
  const openListeners = watchListeners()
  await playTask([])
  const before = { timers: vi.getTimerCount(), listeners: openListeners() }
  const pause = async (): Promise<void> => {
    await fixture.store.pauseTransTask()
    await fixture.run(MINUTE_MS)
    await fixture.resume()
  }
  const loseLine = async (): Promise<void> => service.last.closes(1006)
  const drain = async (): Promise<void> => service.last.says('system_notification', 'server_draining')
  // Two rounds, so that a leak per interruption adds up.
  await playTask([pause, loseLine, drain, pause, loseLine, drain])
  expect({ timers: vi.getTimerCount(), listeners: openListeners() }).toEqual(before)
})

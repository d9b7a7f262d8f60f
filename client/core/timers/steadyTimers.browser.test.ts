/*
 * Runs the timers against a real worker in a browser: once it has loaded, the page's setTimeout is
 * stubbed, so the later ticks can come from the worker alone.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { createSteadyTimers } from './steadyTimers'

afterEach(() => vi.restoreAllMocks())

it("rings while the page's own timers stand still", async () => {
  const worker = new Worker(new URL('./steadyTimersWorker.ts', import.meta.url), { type: 'module' })
  const timers = createSteadyTimers(() => worker)
  const calledOff = vi.fn()
  timers.after(60_000, calledOff)()
  // The call to after has already attached the timers' own listener, so the handover runs before
  // this resolves.
  await new Promise((resolve) => worker.addEventListener('message', resolve, { once: true }))

  const frozen = vi.spyOn(window, 'setTimeout').mockReturnValue(0 as never)
  timers.after(5, calledOff)()
  await new Promise<void>((resolve) => {
    let ticks = 0
    const stop = timers.every(10, () => {
      ticks += 1
      if (ticks < 3) return
      stop()
      resolve()
    })
  })
  expect(calledOff).not.toHaveBeenCalled()
  expect(frozen).not.toHaveBeenCalled()
})

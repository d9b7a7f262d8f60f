import { sleep } from '@shared/util/time'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { awaitDeferredSetup, deferSetup, runDeferredSetup } from './deferredSetup'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('runs a set-up once, and makes a start wait for the one that is under way', async () => {
  const setUp = vi.fn(() => sleep(500))
  const started = vi.fn()
  deferSetup('slow', setUp)
  expect(setUp).not.toHaveBeenCalled()
  void runDeferredSetup()
  void awaitDeferredSetup().then(started)
  await vi.advanceTimersByTimeAsync(499)
  expect(started).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(started).toHaveBeenCalled()
  expect(setUp).toHaveBeenCalledOnce()
})

it('lets a start go on without an area that fails to load, and connects it when it can', async () => {
  let isOnline = false
  const done: string[] = []
  deferSetup('far', async () => {
    if (!isOnline) throw new Error('offline')
    done.push('far')
  })
  deferSetup('near', async () => done.push('near'))
  void awaitDeferredSetup().then(() => done.push('start'))
  await vi.advanceTimersByTimeAsync(120_000)
  expect(done).toEqual(['near', 'start'])
  isOnline = true
  await vi.advanceTimersByTimeAsync(10_000)
  expect(done).toEqual(['near', 'start', 'far'])
  expect(vi.getTimerCount()).toBe(0)
})

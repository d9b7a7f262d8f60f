import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { playStorm } from './testing/storm'

const SEEDS = Number(process.env.SEEDS ?? 300)

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('survives whatever user, service and network do', async () => {
  for (let seed = Number(process.env.FROM ?? 1); seed <= SEEDS; seed += 1) {
    const faults = await playStorm(seed)
    expect(faults, `seed ${seed}`).toEqual([])
  }
}, 900_000)

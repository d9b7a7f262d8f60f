import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { playStorm } from './testing/storm'

/** Twelve tasks each. To look further for a while, raise the number or start elsewhere. */
const FIRST_SEED = 1
const SEEDS = 150

const { stackTraceLimit } = Error

beforeEach(() => {
  vi.useFakeTimers()
  // The storm refuses a lot, and nobody reads where from.
  Error.stackTraceLimit = 0
})
afterEach(() => {
  Error.stackTraceLimit = stackTraceLimit
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('survives whatever user, service and network do', async () => {
  for (let seed = FIRST_SEED; seed < FIRST_SEED + SEEDS; seed += 1) {
    expect(await playStorm(seed), `seed ${seed}`).toEqual([])
  }
}, 300_000)

/*
 * Checks that the phone ends in the state wished last, even when wishes overlap with slow, failed
 * or unanswered calls. The fake plugin changes the state it holds, and fake timers decide how far
 * a change has got when the next wish arrives.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createKeepAwake } from './keepAwake'

const ANSWER_MS = 50

/** A phone whose plugin takes its time. */
function createPhone() {
  const phone = {
    isKeptAwake: false,
    /** Operations that fail, or are never answered, the next time. */
    fails: new Set<string>(),
    hangs: new Set<string>(),
  }
  const operation =
    <Answer>(name: string, act: () => Answer) =>
    () =>
      new Promise<Answer>((resolve, reject) => {
        // Taking the name out makes the fault strike once, so the next call of that name is
        // answered.
        if (phone.hangs.delete(name)) return
        const isFailing = phone.fails.delete(name)
        // The state changes with the answer, not with the call, and a failed call leaves it as it
        // was.
        setTimeout(() => (isFailing ? reject(new Error(name)) : resolve(act())), ANSWER_MS)
      })
  const plugin = {
    isSupported: operation('isSupported', () => ({ isSupported: true })),
    isKeptAwake: operation('isKeptAwake', () => ({ isKeptAwake: phone.isKeptAwake })),
    keepAwake: operation('keepAwake', () => (phone.isKeptAwake = true)),
    allowSleep: operation('allowSleep', () => (phone.isKeptAwake = false)),
  }
  return { phone, setKeptAwake: createKeepAwake(() => plugin) }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => void vi.useRealTimers())

// A first change needs three answers of 50 ms: a pause of 0 or 10 ends within the first call, 60
// within the second, 110 within the third.
it.each([0, 10, 60, 110])('does what was wished last, %i ms after the wish before', async (pauseMs) => {
  const { phone, setKeptAwake } = createPhone()
  for (const last of [true, false, true]) {
    for (const wanted of [last, !last, last]) {
      setKeptAwake(wanted)
      await vi.advanceTimersByTimeAsync(pauseMs)
    }
    await vi.advanceTimersByTimeAsync(1000)
    expect(phone.isKeptAwake).toBe(last)
    // From here the state is known, and a change begins at once.
    setKeptAwake(!last)
    await vi.advanceTimersByTimeAsync(pauseMs)
    setKeptAwake(last)
    await vi.advanceTimersByTimeAsync(1000)
    expect(phone.isKeptAwake).toBe(last)
  }
})

it.each(['isSupported', 'isKeptAwake', 'keepAwake', 'allowSleep'])(
  'asks again after %s has failed or stayed without an answer',
  async (name) => {
    for (const fate of ['fails', 'hangs'] as const) {
      const { phone, setKeptAwake } = createPhone()
      phone[fate].add(name)
      for (const wanted of [true, false, true]) {
        setKeptAwake(wanted)
        // Outlasts the 5000 ms that an answer is waited for, so a hanging call is given up before
        // the next wish.
        await vi.advanceTimersByTimeAsync(20_000)
      }
      expect(phone.isKeptAwake, fate).toBe(true)
    }
  },
)

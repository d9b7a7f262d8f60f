// @vitest-environment node
import { expect, it } from 'vitest'
import { createWindowsSystemPcmFifo } from './windowsMix'

it('adds waiting samples to frames in order, within the range of 16 bits', () => {
  const fifo = createWindowsSystemPcmFifo()
  fifo.push(Int16Array.of(10_000, -20_000, 5))
  // The sums 40000 and -40000 lie outside 16 bits and must stop at the limits instead of wrapping
  // round to the other sign.
  expect([...fifo.mix(Int16Array.of(30_000, -20_000))]).toEqual([32_767, -32_768])
  // Only the 5 is still waiting, so the first sample becomes 6 and the others pass unchanged.
  expect([...fifo.mix(Int16Array.of(1, 1, 1))]).toEqual([6, 1, 1])
  expect(fifo.length).toBe(0)
})

it('keeps the newest two seconds, however the chunks fall', () => {
  const fifo = createWindowsSystemPcmFifo()
  // Neither this count nor 32000 is a multiple of 341, so chunks also fall across the ring's end.
  const count = 70_003
  for (let next = 0; next < count; next += 341) {
    fifo.push(Int16Array.from({ length: Math.min(341, count - next) }, (_, i) => (next + i) % 1000))
  }
  expect(fifo.length).toBe(32_000)
  const mixed = fifo.mix(new Int16Array(32_000))
  expect(mixed.every((sample, i) => sample === (count - 32_000 + i) % 1000)).toBe(true)

  fifo.push(Int16Array.from({ length: 40_000 }, (_, i) => i % 1000))
  // Of 40000 samples the first 8000 are dropped, and 8000 % 1000 is 0.
  expect(fifo.mix(new Int16Array(1))[0]).toBe(0)
  expect(fifo.length).toBe(31_999)
})

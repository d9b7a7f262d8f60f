/*
 * Checks how changes are gathered between pictures and when a flood of them is let through.
 * Requested frames are kept in an array and drawn by paint, which also moves the fake clock by 16
 * ms, so that the test decides when a picture comes.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { oncePerFrame } from './oncePerFrame'

let frames: (() => void)[]
beforeEach(() => {
  frames = []
  vi.useFakeTimers()
  // Comes after the fake timers, which would otherwise put their own version in its place.
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => frames.push(draw))
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

function paint(): void {
  vi.advanceTimersByTime(16)
  for (const draw of frames.splice(0)) draw()
}

test('text comes with the next picture, a flood of it when it is over or takes long', () => {
  const scope = effectScope()
  const heard = ref(0)
  const hear = (results: number): void => {
    for (let count = 0; count < results; count++) heard.value += 1
  }
  const read = vi.fn(() => heard.value)
  const shown = scope.run(() => oncePerFrame(read))!

  hear(2)
  expect(shown.value).toBe(0)
  paint()
  expect(shown.value).toBe(2)

  hear(1000)
  paint()
  hear(398)
  paint()
  expect(shown.value).toBe(2)
  paint()
  expect([shown.value, read.mock.calls.length, frames.length]).toEqual([1400, 3, 0])

  // The limit of 500 ms is passed at every 32nd picture (512 ms). The last update is thus at the
  // 96th, and the four pictures after it leave 400 changes undrawn.
  for (let picture = 0; picture < 100; picture++) {
    hear(100)
    paint()
  }
  expect(heard.value - shown.value).toBeLessThan(5000)
  expect(read.mock.calls.length).toBeLessThan(10)

  hear(1)
  scope.stop()
  paint()
  expect(heard.value - shown.value).toBeGreaterThan(0)
})

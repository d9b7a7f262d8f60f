/*
 * Steps the frame loop by hand with faked animation frames and counts how often the popover is
 * told to update.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick, ref, shallowRef } from 'vue'
import { followPopperReference } from './followPopperReference'

afterEach(() => vi.useRealTimers())

it('moves the popover only when its reference has moved, and only while it is open', async () => {
  vi.useFakeTimers({ toFake: ['requestAnimationFrame', 'cancelAnimationFrame'] })
  const update = vi.fn<() => void>()
  const reference = document.createElement('i')
  let x = 0
  // Reads `x` at each call, so assigning the variable moves the reference.
  reference.getBoundingClientRect = () => new DOMRect(x, 0, 10, 10)
  const active = ref(false)
  const scope = effectScope()
  scope.run(() =>
    followPopperReference(
      shallowRef({ popperRef: { popperInstanceRef: { update } } }),
      shallowRef(reference),
      active,
    ),
  )
  // A faked frame takes 16 ms, so `frames(3)` runs the loop three times.
  const frames = (count: number): void => void vi.advanceTimersByTime(count * 16)
  frames(3)
  expect(update).toHaveBeenCalledTimes(0)
  active.value = true
  await nextTick()
  frames(3)
  // Three frames but one update, because the box stayed the same after the first.
  expect(update).toHaveBeenCalledTimes(1)
  x = 5
  frames(3)
  expect(update).toHaveBeenCalledTimes(2)
  scope.stop()
  x = 9
  frames(3)
  expect(update).toHaveBeenCalledTimes(2)
})

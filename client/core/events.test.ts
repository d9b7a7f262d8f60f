// @vitest-environment node
import { effectScope } from 'vue'
import { expect, it, vi } from 'vitest'
import { eventBus, useEventBus } from '@/core/events'

it('brings an event to every listener until its scope ends, whatever another one does', () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  const inScope = vi.fn()
  const always = vi.fn()
  const scope = effectScope()
  // Registered first, so it throws before the other two have run; without the catch in `emit`
  // neither would get 'p1'.
  eventBus.on('speaker:popover:opened', () => {
    throw new Error('listener')
  })
  // `listen` ties the removal to the scope active during `run`, so `stop` ends it before 'p2'.
  scope.run(() => useEventBus().listen('speaker:popover:opened', inScope))
  eventBus.on('speaker:popover:opened', always)

  eventBus.emit('speaker:popover:opened', 'p1')
  scope.stop()
  useEventBus().emit('speaker:popover:opened', 'p2')
  expect(inScope.mock.calls).toEqual([['p1']])
  expect(always.mock.calls).toEqual([['p1'], ['p2']])
  eventBus.clear()
  eventBus.emit('speaker:popover:opened', 'p3')
  expect(always).toHaveBeenCalledTimes(2)
})

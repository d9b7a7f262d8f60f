/*
 * Drives a small phase table through its events and records in a story what begins and ends with
 * the phases, including an event applied from within a change.
 */
import { effectScope } from 'vue'
import { expect, it } from 'vitest'
import { createPhases } from './phases'

it('applies events one at a time, and ends what began with a phase', () => {
  const story: string[] = []
  const scope = effectScope()
  const line = scope.run(() => {
    const phases = createPhases<'off' | 'opening' | 'open' | 'waiting', 'enter' | 'opened' | 'lost' | 'due'>(
      'off',
      {
        off: { enter: 'opening' },
        opening: { opened: 'open', lost: 'waiting' },
        open: { lost: 'waiting' },
        waiting: { due: 'opening' },
      },
    )
    phases.during(['opening', 'open'], () => {
      story.push('line begins')
      return () => story.push('line ends')
    })
    phases.during(['waiting'], () => {
      // From within a change: it waits until everybody has heard of this one.
      phases.apply('due')
      return () => story.push('wait ends')
    })
    return phases
  })!

  // The phase off doesn't name this event, so nothing changes.
  line.apply('lost')
  expect(line.phase.value).toBe('off')
  line.apply('enter')
  line.apply('opened')
  // Going from opening to open stays inside the watched set, so the line neither ends nor begins
  // again.
  expect(story).toEqual(['line begins'])
  // Leads to waiting, whose effect queues due; the same call then goes on to opening, and the line
  // begins a second time.
  line.apply('lost')
  expect(line.phase.value).toBe('opening')
  // Sorted, so that the test doesn't depend on the order in which effects of one change run.
  expect(story.slice(1).toSorted()).toEqual(['line begins', 'line ends', 'wait ends'])
  // Stopping the scope runs the cleanup of the phase that is still on.
  scope.stop()
  expect(story.at(-1)).toBe('line ends')
})

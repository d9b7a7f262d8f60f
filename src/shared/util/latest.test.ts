/*
 * Follows the handles of one counter through begin, hold and cancel.
 */
import { expect, it } from 'vitest'
import { createLatest } from './latest'

it('keeps only the newest work and what joined it current, until it is cancelled', () => {
  const latest = createLatest()
  const work = [latest.begin(), latest.begin(), latest.hold()]
  expect(work.map((isCurrent) => isCurrent())).toEqual([false, true, true])
  latest.cancel()
  // Cancel left the counter at 3; this begin makes it 4.
  work.push(latest.begin())
  expect(work.map((isCurrent) => isCurrent())).toEqual([false, false, false, true])
})

/*
 * Records when runs begin and end, to show how overlapping wishes are settled.
 */
import { expect, it } from 'vitest'
import { reconcile } from './reconcile'
import { sleep } from './time'

it('carries out the newest wish, never two at once, and none in between', async () => {
  const story: string[] = []
  const { wish, cancel } = reconcile<string>(async (name, signal) => {
    story.push(`${name} begins`)
    await sleep(5)
    story.push(`${name} ${signal.aborted ? 'is taken back' : 'stands'}`)
    if (name === 'broken' || signal.aborted) throw new Error(name)
  })
  // All three come in one tick: the first begins at once, and the second is already aborted when
  // its turn comes.
  const outcomes = await Promise.allSettled([wish('first'), wish('second'), wish('third')])
  expect(outcomes).toEqual([false, false, true].map((value) => ({ status: 'fulfilled', value })))
  expect(story).toEqual(['first begins', 'first is taken back', 'third begins', 'third stands'])

  await expect(wish('broken')).rejects.toThrow('broken')
  const last = wish('last')
  // Gives the last wish time to begin, so that cancel has a run to abort.
  await sleep(0)
  await cancel()
  expect(story.at(-1)).toBe('last is taken back')
  expect(await last).toBe(false)
})

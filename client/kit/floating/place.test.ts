/*
 * Checks the left and top that `placeBox` answers for a box of 200 by 100 beside an element of 100
 * by 20. Each row changes only what it needs of the shared `anchor` and `room`, and the gap is 8
 * throughout.
 */
import { expect, it } from 'vitest'
import { type Placement, placeBox } from './place'

const anchor = { left: 500, top: 300, width: 100, height: 20 }
const box = { width: 200, height: 100 }
const room = { width: 1000, height: 800, top: 36, margin: 16, isRtl: false }

// Below, the top is 300 + 20 + 8 = 328 and the middle gives 500 + 50 - 100 = 450. With the element
// at 700 the box would end at 828, past 800 - 16, so it goes above: 700 - 8 - 100 = 592.
it.each<[string, Placement, Partial<typeof anchor>, Partial<typeof room>, [number, number]]>([
  ['below, in the middle', 'bottom', {}, {}, [450, 328]],
  ['below, from its start', 'bottom-start', {}, {}, [500, 328]],
  ['below, from its start in a script from right to left', 'bottom-start', {}, { isRtl: true }, [400, 328]],
  ['above, to its end', 'top-end', {}, {}, [400, 192]],
  ['beside it', 'right', {}, {}, [608, 260]],
  ['beside it, from its top', 'left-start', {}, {}, [292, 300]],
  ['above, where there is no room below', 'bottom', { top: 700 }, {}, [450, 592]],
  ['on the roomier side, where neither has enough', 'bottom', { top: 90 }, { height: 200 }, [450, 84]],
  ['clear of the edges', 'bottom', { left: 950 }, {}, [784, 328]],
  ['clear of the title bar', 'right-end', { top: 40 }, {}, [608, 52]],
  ['at the start, where it is too large', 'bottom', {}, { width: 180 }, [16, 328]],
])('%s', (_where, placement, changes, size, [left, top]) => {
  expect(placeBox(placement, { ...anchor, ...changes }, box, 8, { ...room, ...size })).toEqual({ left, top })
})

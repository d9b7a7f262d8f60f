// @vitest-environment node
import { expect, it } from 'vitest'
import { pagerItems } from './pages'

// Page 5 of 20 in 7 places shows 3 to 7 around it, and its jumps go 5 pages: back to 1, held at
// the first page, and on to 10.
it.each([
  [1, 1, 7, '1'],
  [3, 7, 7, '1 2 3 4 5 6 7'],
  [1, 20, 7, '1 2 3 4 5 6 >6 20'],
  [5, 20, 7, '1 <1 3 4 5 6 7 >10 20'],
  [18, 20, 7, '1 <13 15 16 17 18 19 20'],
  [10, 20, 5, '1 <7 9 10 11 >13 20'],
])('page %i of %i in %i places', (current, count, slots, expected) => {
  const drawn = pagerItems(current, count, slots).map(({ page, isJump }) => {
    if (!isJump) return `${page}`
    return page < current ? `<${page}` : `>${page}`
  })
  expect(drawn.join(' ')).toBe(expected)
})

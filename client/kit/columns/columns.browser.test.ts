/*
 * Checks the sharing rule as a plain function, then the directive on a real table of three columns
 * in a box 600 px wide. The table tests go through pointer and keys and compare the drawn widths
 * with what lies in localStorage, which is cleared after each test.
 */
import { afterEach, expect, it } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, withDirectives } from 'vue'
import { put, type Stage } from '../testing/stage'
import { resizableColumnsDirective } from './directive'
import { resizeColumn } from './widths'

/**
 * Has to match the key built from the directive's argument and the number of header cells, here
 * orders and 3.
 */
const KEY = 'enterprise.table-widths.v1.orders.3'
let stage: Stage | undefined
afterEach(() => {
  stage?.clear()
  stage = undefined
  localStorage.removeItem(KEY)
})

function draw(dir = 'ltr'): HTMLElement {
  const names = ['A', 'B', 'C']
  const table = () =>
    h('table', { style: 'width: 100%; table-layout: fixed; border-spacing: 0' }, [
      h(
        'colgroup',
        names.map(() => h('col')),
      ),
      h(
        'thead',
        h(
          'tr',
          names.map((name) => h('th', name)),
        ),
      ),
    ])
  stage = put(() =>
    h(
      'div',
      { dir, style: 'width: 600px' },
      withDirectives(table(), [[resizableColumnsDirective, [], 'orders']]),
    ),
  )
  return document.querySelector('[role=separator]')!
}
const widths = (): number[] => [...document.querySelectorAll('th')].map((cell) => cell.offsetWidth)

// The table may fill 300 px and the default minimum is 64. In the first case the neighbour can
// spare only 84 - 64 = 20 of the 50, so the sum grows to 314. In the fourth the column drops to
// 80, the sum to 280, and the neighbour takes just the missing 20.
it.each([
  ['the neighbour gives what it can', [100, 84, 100], 0, 50, [150, 64, 100]],
  ['a column stops at its minimum', [100, 100, 100], 0, -90, [64, 136, 100]],
  ['one that is narrower already stays so', [40, 160, 100], 0, -10, [40, 160, 100]],
  ['a table that is too wide shrinks first', [200, 100, 100], 0, -120, [80, 120, 100]],
  ['the last one frees width for the one before', [100, 100, 100], 2, -20, [100, 120, 80]],
])('%s', (_what, start, column, change, expected) => {
  expect(resizeColumn({ widths: start, column, available: 300 }, change, [])).toEqual(expected)
})

it('stores a drag, and forgets it on a double click', async () => {
  draw()
  const grip = page.getByRole('separator').first()
  // The columns start at 200 px each, so a drop at x = 300 widens the first by about 100, which
  // the second gives up.
  await userEvent.dragAndDrop(grip, page.getByRole('table'), { targetPosition: { x: 300, y: 10 } })
  expect(widths()).toEqual([300, 100, 200])
  expect(JSON.parse(localStorage.getItem(KEY)!).map(Math.round)).toEqual([300, 100, 200])
  await userEvent.dblClick(grip)
  expect([widths(), localStorage.getItem(KEY)]).toEqual([[200, 200, 200], null])
})

// Shift makes the step 32 px, so 100 and 300 become 132 and 268. In the second case the stored 0
// is no valid width and the whole entry is ignored: the columns start at 200, and the left arrow
// widens by 8 because the direction is reversed.
it.each([
  ['ltr', '[100,300,200]', '{Shift>}{ArrowRight}{/Shift}', [132, 268, 200]],
  ['rtl', '[100,0,200]', '{ArrowLeft}', [208, 192, 200]],
])('%s, with %s stored, follows %s', async (dir, stored, keys, expected) => {
  localStorage.setItem(KEY, stored)
  draw(dir).focus()
  await userEvent.keyboard(keys)
  expect([widths(), JSON.parse(localStorage.getItem(KEY)!)]).toEqual([expected, expected])
})

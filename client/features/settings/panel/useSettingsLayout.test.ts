/*
 * Checks `decideLayout` around the widths where its answer changes, without a size class and with
 * either of the two.
 */
import { expect, it } from 'vitest'
import { decideLayout } from './useSettingsLayout'

it('shows the sidebar where it leaves room for the page, and earlier on a large phone screen', () => {
  const name = (width: number, sizeClass: 1 | 2 | null): string => {
    const { wide, mobile } = decideLayout(width, sizeClass)
    return `${wide ? 'sidebar' : 'list'}, ${mobile ? 'phone' : 'roomy'} page`
  }
  expect([1000, 999, 640, 639].map((width) => name(width, null))).toEqual([
    'sidebar, roomy page',
    'list, roomy page',
    'list, roomy page',
    'list, phone page',
  ])
  // The sidebar takes 224, so 864 leaves the page 640, and 863 leaves 639, which counts as a
  // phone.
  expect([864, 863, 583].map((width) => name(width, 2))).toEqual([
    'sidebar, roomy page',
    'sidebar, phone page',
    'list, phone page',
  ])
  expect(name(1200, 1)).toBe('list, roomy page')
})

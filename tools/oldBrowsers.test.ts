/*
 * Tries the search for young features on single lines with the number of finds expected, then runs
 * it over the client's real files.
 */
import { expect, it } from 'vitest'
import { checkOldBrowsers, findYoungFeatures } from './oldBrowsers'

// The named group stays free because only `=` or `!` after `(?<` makes a lookbehind.
it.each([
  ['if (URL.canParse(address)) open()', 1],
  ['text.split(/(?<=[.!?])/)', 1],
  ['const [, year] = /(?<year>\\d+)/.exec(text)', 0],
  ['v.union([v.string(), v.number()])', 0],
  ['byId.values().map(nameOf)', 1],
  ['Object.values(byId).map(nameOf).toSorted()', 0],
  ['requestIdleCallback(load)', 1],
  ["if (typeof requestIdleCallback === 'function') requestIdleCallback(load)", 0],
  ['max-height: 80dvh;', 1],
  ['// AbortSignal.any would be shorter.', 0],
])('finds in %j: %i', (source, count) => {
  expect(findYoungFeatures(source)).toHaveLength(count)
})

it('finds nothing in the client', () => {
  expect(checkOldBrowsers()).toEqual([])
})

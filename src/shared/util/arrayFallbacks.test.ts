/*
 * Runs the same calls on the platform's methods and then on the fallbacks put in their place, and
 * compares the answers.
 */
import { expect, it } from 'vitest'
import { installArrayFallbacks } from './arrayFallbacks'

const NAMES = ['findLast', 'findLastIndex', 'toSorted', 'toReversed', 'toSpliced', 'with']

const useAll = (list: readonly number[]): unknown[] => [
  list.findLast((item) => item > 2),
  list.findLast((item) => item > 99),
  list.findLastIndex((item) => item === 10),
  list.findLastIndex((item) => item > 99),
  list.toSorted((one, other) => one - other),
  list.toReversed(),
  list.toSpliced(1, 2, 7),
  list.toSpliced(1),
  list.length > 0 && list.with(2, 7),
]

it("answers as the platform's own methods do, and leaves the list as it is", () => {
  // Frozen, so a method that changed its list in place would throw.
  const lists = [Object.freeze([10, 9, 3, 1]), Object.freeze([])]
  const expected = lists.map(useAll)
  const own = Object.getOwnPropertyDescriptors<object>(Array.prototype)
  for (const name of NAMES) Reflect.deleteProperty(Array.prototype, name)
  try {
    installArrayFallbacks()
    expect(lists.map(useAll)).toEqual(expected)
    // Enumerable methods would turn up in every for...in over an array.
    expect(Object.keys(Array.prototype)).toEqual([])
  } finally {
    // Put back even after a failed expectation, as the prototype is shared.
    for (const name of NAMES) Reflect.defineProperty(Array.prototype, name, own[name]!)
  }
})

/*
 * Checks that a text is split around a keyword in any letter case, with signs like ".*" taken
 * literally.
 */
import { expect, it } from 'vitest'
import { splitAtKeyword } from './highlight'

it.each([
  ['Port, PORT and sport', 'port', ['', 'Port', ', ', 'PORT', ' and s', 'port', '']],
  ['a <b> c', '<b>', ['a ', '<b>', ' c']],
  ['2025.12 (draft)', '2 (', ['2025.1', '2 (', 'draft)']],
  ['anything', '.*', ['anything']],
])('finds in %j the literal text %j', (text, keyword, pieces) => {
  expect(splitAtKeyword(text, keyword)).toEqual(pieces)
})

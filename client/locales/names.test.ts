/*
 * Checks that names lose direction marks, are isolated when right to left, and are cut to length.
 */
import { expect, it } from 'vitest'
import { nameInText } from './names'

// The long case keeps 59 ships plus the ellipsis, 60 characters.
it.each([
  ['a plain name', 'Ravel & Sons', 'Ravel & Sons'],
  ['one that turns what follows round', 'Ravel\u202E snoS', 'Ravel snoS'],
  ['one from right to left', 'شركة النور', '\u2068شركة النور\u2069'],
  ['one that would fill the dialog', '🚢'.repeat(1500), `${'🚢'.repeat(59)}…`],
])('puts %s into a sentence', (_what, name, text) => {
  expect(nameInText(name)).toBe(text)
})

/*
 * Checks that only known glyphs and colours come out of a stored text, not inherited names like
 * "constructor".
 */
import { expect, it } from 'vitest'
import { parseFolderIcon } from './folderIcons'

it.each([
  ['pillar|#8b5cf6|more', 'pillar', '#8B5CF6'],
  ['constructor|url(x)', 'folder-outline', '#181818'],
  [undefined, 'folder-outline', '#181818'],
])('reads %j as a glyph and a colour of its own tables', (stored, key, color) => {
  expect(parseFolderIcon(stored)).toEqual({ key, color })
})

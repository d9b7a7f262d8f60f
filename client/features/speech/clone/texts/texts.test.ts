/*
 * Checks that both text collections cover the catalogue's languages, that no text is a copy of
 * another, and that each contains its expected part.
 */
import { expect, it } from 'vitest'
import { getCatalogLanguages } from '@/realtime/catalogue'
import { VOICE_CLONE_PREVIEW_SENTENCES } from './previewSentences'
import { VOICE_CLONE_READING_TEXTS } from './readingTexts'

it.each([
  ['reading text', VOICE_CLONE_READING_TEXTS, '\n\n'],
  ['preview sentence', VOICE_CLONE_PREVIEW_SENTENCES, 'Vavuze ZI'],
])('has a %s of its own for every language', (_name, texts, part) => {
  expect(Object.keys(texts)).toEqual(expect.arrayContaining(getCatalogLanguages()))
  // A set drops duplicates, so a text reused for two languages would lower the count.
  expect(new Set(Object.values(texts)).size).toBe(61)
  expect(Object.values(texts).filter((text) => !text.includes(part))).toEqual([])
})

/*
 * Checks which model options are built for a question, which of them counts as current, and how
 * models are scored. Expectations are mostly derived from the catalogue's own answer, so they
 * don't depend on its exact models.
 */
import { expect, test } from 'vitest'
import { buildModelOptions, findCurrentOption } from './modelOptions'
import { getModelScores } from './modelTiers'

const QUESTION = { modeCode: 'pair', srcLang: 'en', targetLangs: ['zh'], offered: null }

test('offers what serves the languages, once each and in the order of the catalogue', () => {
  const all = buildModelOptions(QUESTION)
  expect(all.length).toBeGreaterThan(1)
  const keys = all.map(({ optionKey }) => optionKey)
  // Reversed, with one duplicate and one unknown id: sorting, removing repeats and filtering must
  // together restore the original keys.
  const offered = [...all.toReversed(), all[0]!, { id: 'unknown' }].map(({ id }) => ({ id, name: 'x' }))
  expect(buildModelOptions({ ...QUESTION, offered }).map(({ optionKey }) => optionKey)).toEqual(keys)
  expect(buildModelOptions({ ...QUESTION, srcLang: 'xx' })).toEqual([])

  expect(findCurrentOption(all, all[1]!.id, 'native')).toBe(all[1])
  // An unknown model falls back to the first option; only an empty list gives none.
  expect(findCurrentOption(all, 'gone', 'native')).toBe(all[0])
  expect(findCurrentOption([], '1.1', 'native')).toBeUndefined()
})

test('models that nobody rated have no scores', () => {
  expect(getModelScores('1.1', 'native')).toEqual({ accuracy: 16, speed: 16 })
  expect(getModelScores('1.1', 'post_translate')).toEqual({ accuracy: 16, speed: 14 })
  expect(getModelScores('new', 'native')).toEqual({ accuracy: null, speed: null })
})

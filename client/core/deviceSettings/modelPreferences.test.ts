// @vitest-environment node
import { expect, it } from 'vitest'
import { buildModelPreferenceKey, migrateModelPreferences, pickPreferredModel } from './modelPreferences'

// The first two rows swap the languages and vary case, spaces and underscore, yet expect one key.
// The last row shows that a mode without languages in its key still ends with the colon.
it.each([
  ['pair', 'zh', 'en_US', 'global:pair:en-us|zh'],
  ['pair', ' EN-us', 'zh', 'global:pair:en-us|zh'],
  ['one_way', 'auto', 'JA', 'global:one_way:auto>ja'],
  ['speech_share', 'auto', 'ja', 'global:speech_share:auto'],
  ['multi_target', 'zh', 'en', 'global:multi_target:'],
])('keeps the choice for %s from %s to %s under %s', (mode, source, target, key) => {
  expect(buildModelPreferenceKey('global', mode, source, target)).toBe(key)
})

// An explicit fallback is returned even when it is not among the candidates, as "1.0" shows.
it('prefers the chosen model only while it is on offer', () => {
  const preferences = { key: '1.1B' }
  expect(pickPreferredModel(preferences, 'key', ['1.1', '1.1B'])).toBe('1.1B')
  expect(pickPreferredModel(preferences, 'key', ['1.1'])).toBe('1.1')
  expect(pickPreferredModel(preferences, 'other', ['1.1'], '1.0')).toBe('1.0')
  expect(pickPreferredModel(undefined, 'key', [])).toBe('')
})

// The choice "b" must not replace "c", which was made for Chinese itself. The old keys have to
// remain beside the copies.
it('copies choices for Traditional Chinese to Chinese, unless there is one', () => {
  const old = {
    'cn:pair:en|zhhant': 'a',
    'cn:one_way:zhhant>en': 'b',
    'cn:one_way:zh>en': 'c',
    'cn:speech_share:zhhant': 'd',
  }
  expect(migrateModelPreferences(old)).toEqual({
    ...old,
    'cn:pair:en|zh': 'a',
    'cn:speech_share:zh': 'd',
  })
})

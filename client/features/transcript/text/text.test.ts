/*
 * Checks the text helpers as plain functions, from language codes to the split of a running text
 * into sentences. Two of them lean on dictionaries that arrive later: the script test awaits its
 * load, while the pinyin tests ask again until readings turn up. The pinyin dictionary is shared
 * by the whole module and stays once it has come, so the order of the tests matters: the first
 * request for a reading has to find it absent.
 */
import { expect, test } from 'vitest'
import { createSentence } from '../testing/sentences'
import { isChineseLang } from './chineseLanguages'
import {
  convertChineseScript,
  convertChineseVariant,
  loadChineseScripts,
  resolveChineseScript,
} from './chineseScript'
import { getTextDirection, toLanguageTag } from './direction'
import { splitFinalizedTextBySentence } from './finalizedText'
import { buildPinyinSegments } from './pinyin'

test('tells Chinese by its codes', () => {
  for (const code of ['zh', 'zh-Hant', 'ZH_tw', 'cmn-Hans', 'zhhans', ' zhHant '])
    expect(isChineseLang(code)).toBe(true)
  for (const code of ['yue', 'z', 'zhx', '', null]) expect(isChineseLang(code)).toBe(false)
})

test.each([
  ['en', undefined, 'ltr', 'en'],
  ['en', 'a word: שלום', 'rtl', 'en'],
  ['ar-EG', undefined, 'rtl', 'ar-EG'],
  ['ar_EG', undefined, 'ltr', 'ar-EG'],
  ['zhHant', undefined, 'ltr', 'zh-Hant'],
  ['zh', undefined, 'ltr', 'zh-CN'],
  ['auto', undefined, 'ltr', undefined],
  ['', undefined, 'ltr', undefined],
])('%s with text %s runs %s and is tagged %s', (code, text, direction, tag) => {
  // One right-to-left letter anywhere in the text is enough to turn the line, whatever its
  // language, but the tag follows the code alone.
  expect([getTextDirection(code, text), toLanguageTag(code)]).toEqual([direction, tag])
})

test('Chinese takes the chosen script, and its tag with it', async () => {
  await loadChineseScripts()
  expect(convertChineseScript('后面只有一只猫', 'zh', 'traditional')).toBe('後面只有一隻貓')
  expect(convertChineseScript('後面只有一隻貓', 'zhHant', 'simplified')).toBe('后面只有一只猫')
  expect(convertChineseScript('皇后', 'zhHant', 'traditional')).toBe('皇后')
  expect(convertChineseScript('后面', 'ja', 'traditional')).toBe('后面')
  expect(convertChineseScript(null, 'zh', 'traditional')).toBe('')
  expect(convertChineseVariant('里面', 'hk')).toBe('裏面')
  expect([resolveChineseScript(null, 'zh-TW'), resolveChineseScript(null, 'en-US')]).toEqual([
    'traditional',
    'simplified',
  ])
  expect(toLanguageTag('zh', 'traditional')).toBe('zh-Hant')
})

test('final Chinese text gets its readings, all other text stays whole', async () => {
  const read = (text: string, lang = 'zh', isFinal = true) => buildPinyinSegments(text, lang, true, isFinal)
  // This first call starts the fetch and gets null from it, so the text comes back whole and
  // without a reading.
  expect(read('银行')).toEqual([{ text: '银行' }])
  // Until the dictionary is there the length is 1. Then it is 5, because the four letters of Rust
  // join into one segment between 一, 个, 程 and 序.
  await expect.poll(() => read('一个Rust程序')).toHaveLength(5)
  expect(read('银行 API')).toEqual([
    { text: '银', reading: 'yín' },
    { text: '行', reading: 'háng' },
    { text: ' API' },
  ])
  expect(read('银行', 'zh', false)).toEqual([{ text: '银行' }])
  expect(read('銀行', 'ja')).toEqual([{ text: '銀行' }])
})

test.each([
  ['銀行', 'yín háng'],
  ['音樂會', 'yīn yuè huì'],
  ['他看著銀行', 'tā kàn zhe yín háng'],
  ['什么显著', 'shén me xiǎn zhù'],
])('reads %s by its words, in either script', async (text, reading) => {
  const read = () => buildPinyinSegments(text, 'zh', true, true)
  // Each character gets a segment of its own, so more than one segment means that readings have
  // arrived.
  await expect.poll(() => read().length).toBeGreaterThan(1)
  expect(
    read()
      .map((one) => one.reading)
      .join(' '),
  ).toBe(reading)
  expect(
    read()
      .map((one) => one.text)
      .join(''),
  ).toBe(text)
})

test('finds the final sentences in a running text', () => {
  const sentences = [
    createSentence(1, { source: 'One. ' }),
    createSentence(2, { source: 'Half', isFinal: false }),
    createSentence(3, { source: 'Two. ' }),
  ]
  const split = (text: string) =>
    splitFinalizedTextBySentence(text, sentences).map(({ key, text }) => [key, text])
  expect(split('One. Two. ')).toEqual([
    ['sentence:1:0', 'One. '],
    ['sentence:3:0', 'Two. '],
  ])
  // The rest "Tw" is the beginning of "Two. ", so a sentence that is cut off still gets its own
  // key.
  expect(split('One. Tw')).toEqual([
    ['sentence:1:0', 'One. '],
    ['sentence:3:0', 'Tw'],
  ])
  // "More" doesn't fit "Two. ", which ends the search and leaves the rest as one unmatched piece.
  expect(split('One. More')).toEqual([
    ['sentence:1:0', 'One. '],
    ['unmatched', 'More'],
  ])
})

/*
 * Checks that a language gets its own text or a marked English one, and that the steps of a
 * sentence join up to exactly that text.
 */
import { expect, it } from 'vitest'
import { SCRIPT, SCRIPT_LANGUAGES, steps, textOf } from './script'

const greeting = SCRIPT[0]!

it.each([
  ['ar', /^صباح الخير/],
  ['pt-BR', /^Bom dia/],
  ['zh-CN', /感谢/],
  ['zh-Hant', /感謝/],
  ['th', /^\[th\] Good morning/],
  ['kok', /^\[kok\] Good morning/],
])('speaks %s, or marks the text as a sample', (lang, expected) => {
  expect(textOf(greeting, lang)).toMatch(expected)
})

it.each([...SCRIPT_LANGUAGES, 'th'])('a sentence in %s grows by words into the whole of it', (lang) => {
  for (const turn of SCRIPT) {
    const words = steps(textOf(turn, lang), lang)
    expect(words.join('')).toBe(textOf(turn, lang))
    expect(words.length).toBeGreaterThan(3)
    // Collects the steps that begin with neither a letter nor a digit, after an optional mark or
    // '¿': punctuation must not stand alone.
    expect(words.filter((word) => !/^(\[th\] )?¿?[\p{L}\d]/u.test(word))).toEqual([])
  }
})

it('keeps the words of unspaced text whole', () => {
  expect(steps('我们今天开始测试。', 'zh')).toEqual(['我们', '今天', '开始', '测试。'])
})

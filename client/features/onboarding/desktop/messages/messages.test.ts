/*
 * Compares the keys and placeholders of each supported language with the English table.
 */
import { expect, it } from 'vitest'
import { SUPPORTED_LOCALES } from '@/locales'
import english from './en-US'

/**
 * Sets ignore order and repetition. A blank text yields '' and so differs from one without
 * placeholders.
 */
const placeholdersByKey = (texts: Record<string, string>) =>
  Object.entries(texts).map(([key, text]) => [key, text.trim() && new Set(text.match(/\{\w+\}/g))])

it.each(SUPPORTED_LOCALES)(
  '%s has every text, with the placeholders that the screens fill',
  async (locale) => {
    const table: { default: typeof english } = await import(`../messages/${locale}.ts`)
    expect(placeholdersByKey(table.default.desktop)).toEqual(placeholdersByKey(english.desktop))
  },
)

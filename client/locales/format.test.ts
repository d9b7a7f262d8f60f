/*
 * Checks the formatters against the exact text expected in four locales. The formatters take no
 * locale argument but read the current one, so each case sets it first and it is put back
 * afterwards.
 */
import { afterEach, expect, it } from 'vitest'
import type { Locale } from './choice'
import { setLocale } from './current'
import { formatDate, formatDateRange, formatFileSize, formatMoney, formatNumber } from './format'

// The locale is shared state; without the reset, the last case's language would leak into later
// tests.
afterEach(() => setLocale('en-US'))

// The texts stand in the order in which the calls below are made, so both lists must change
// together.
it.each<[Locale, string[]]>([
  ['en-US', ['1,234.5', '¥1,234.50', '0.5 KB', '1000.0 MB', '1.50 GB', 'Mar 5, 2026', 'Mar 5 – 9, 2026']],
  ['de-DE', ['1.234,5', '1.234,50 ¥', '0,5 KB', '1000,0 MB', '1,50 GB', '05.03.2026', '05.–09.03.2026']],
  ['fr-FR', ['1 234,5', '1 234,50 ¥', '0,5 ko', '1000,0 Mo', '1,50 Go', '5 mars 2026', '5–9 mars 2026']],
  [
    'zh-CN',
    ['1,234.5', '¥1,234.50', '0.5 KB', '1000.0 MB', '1.50 GB', '2026年3月5日', '2026/3/5 – 2026/3/9'],
  ],
])('writes numbers, money, sizes and dates as %s does', (locale, texts) => {
  // Must come before the formatting calls, which read the locale at the moment they run.
  setLocale(locale)
  // 1e9 - 1 bytes is 999.999999 MB, which rounds up to 1000.0 and stays in the unit asked for,
  // without a grouping mark. Months count from 0, so 2 is March.
  const written = [
    formatNumber(1234.5),
    formatMoney(1234.5, 'CNY'),
    formatFileSize(512, 'kilobyte'),
    formatFileSize(1e9 - 1, 'megabyte'),
    formatFileSize(1.5e9, 'gigabyte'),
    formatDate(new Date(2026, 2, 5), { dateStyle: 'medium' }),
    formatDateRange(new Date(2026, 2, 5), new Date(2026, 2, 9), { dateStyle: 'medium' }),
  ]
  // Intl puts no-break and thin spaces in some texts, as in French numbers; turning each into a
  // plain space lets the expected texts be typed normally.
  expect(written.map((text) => text.replace(/\s/g, ' '))).toEqual(texts)
})

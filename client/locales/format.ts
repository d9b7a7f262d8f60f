/** Numbers, money and dates as the interface language writes them. */
import { getCurrentLocale } from './current'

/** Making a format costs far more than using it, and a report uses one for every cell. */
const numberFormats = new Map<string, Intl.NumberFormat>()

export function formatNumber(value: number, options: Intl.NumberFormatOptions = {}): string {
  const locale = getCurrentLocale()
  const key = locale + JSON.stringify(options)
  const format = numberFormats.get(key) ?? new Intl.NumberFormat(locale, options)
  numberFormats.set(key, format)
  return format.format(value)
}

/** With the currency's short sign, at the side where the language puts it. */
export const formatMoney = (
  amount: number,
  currency: string,
  options: Intl.NumberFormatOptions = {},
): string =>
  formatNumber(amount, { style: 'currency', currency, currencyDisplay: 'narrowSymbol', ...options })

export const formatDate = (moment: Date | number, options: Intl.DateTimeFormatOptions): string =>
  new Date(moment).toLocaleString(getCurrentLocale(), options)

/** What both ends have in common is written once. */
export const formatDateRange = (
  start: Date | number,
  end: Date | number,
  options: Intl.DateTimeFormatOptions,
): string => new Intl.DateTimeFormat(getCurrentLocale(), options).formatRange(start, end)

const SIZES = {
  kilobyte: { bytes: 1e3, digits: 1 },
  megabyte: { bytes: 1e6, digits: 1 },
  gigabyte: { bytes: 1e9, digits: 2 },
} as const

/** In steps of 1000, as the systems' own settings count. */
export function formatFileSize(
  bytes: number,
  unit: keyof typeof SIZES,
  digits: number = SIZES[unit].digits,
): string {
  const text = formatNumber(bytes / SIZES[unit].bytes, {
    style: 'unit',
    unit,
    minimumFractionDigits: digits,
    maximumFractionDigits: digits,
    useGrouping: false,
  })
  return text.replace('kB', 'KB')
}

/** The interface language and every text that people read. */
export { type Locale, normalizeUiLocale, storeLocaleChoice, SUPPORTED_LOCALES } from './choice'
export {
  chooseLocale,
  getCurrentLocale,
  loadFirstTexts,
  loadLocale,
  setLocale,
  withAllTexts,
  withGuestTexts,
} from './current'
export { formatDate, formatDateRange, formatFileSize, formatMoney, formatNumber } from './format'
export type { MessageKey } from './keys'
export { createMessageScope, hasMessage, i18n, ownMessage, t, textAround } from './lookup'
export type { MessageValues } from './message'
export { nameInText } from './names'
export { productName } from './product'

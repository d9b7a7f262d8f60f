/** The language that this window shows, and its texts. */

import { readonly, shallowRef } from 'vue'
import { type Catalogue, fallbackCatalogue, fetchCatalogue } from './catalogues'
import {
  FALLBACK_LOCALE,
  type Locale,
  readInitialLocale,
  storeLocaleChoice,
  SUPPORTED_LOCALES,
} from './choice'

const NO_TEXTS: Catalogue = new Map()
/** Where the browser can't report idle time, the other languages wait this long for each other. */
const IDLE_FALLBACK_MS = 1000

const catalogues = new Map<Locale, Catalogue>([[FALLBACK_LOCALE, fallbackCatalogue]])
const loading = new Map<Locale, Promise<void>>()

const current = shallowRef(readInitialLocale())
/** Empty until the texts have arrived, so that English shows meanwhile. */
const currentCatalogue = shallowRef(catalogues.get(current.value) ?? NO_TEXTS)

export const currentLocale = readonly(current)

export function getCurrentLocale(): Locale {
  return current.value
}

export function setLocale(locale: Locale): void {
  current.value = locale
  currentCatalogue.value = catalogues.get(locale) ?? NO_TEXTS
  storeLocaleChoice(locale)
  document.documentElement.lang = locale
  void loadLocale(locale)
}

/** The texts that a language has itself, without the English ones that stand in for the others. */
export function ownTexts(locale?: Locale): Catalogue {
  if (locale === undefined || locale === current.value) return currentCatalogue.value
  return catalogues.get(locale) ?? NO_TEXTS
}

/**
 * Brings a language's texts into memory; the start-up awaits this before it mounts. A failure is only
 * logged: the page stays usable in English, and the next call tries again.
 */
export function loadLocale(locale: Locale = current.value): Promise<void> {
  if (catalogues.has(locale)) return Promise.resolve()
  const running = loading.get(locale)
  if (running) return running
  const load = fetchCatalogue(locale)
    .then((catalogue) => {
      catalogues.set(locale, catalogue)
      if (locale === current.value) currentCatalogue.value = catalogue
    })
    .catch((error: unknown) => console.warn(`[Locales] the texts of ${locale} could not be loaded`, error))
    .finally(() => loading.delete(locale))
  loading.set(locale, load)
  return load
}

/** Brings in the other languages one by one in idle moments, so that a later change needs no request. */
export async function loadOthersWhenIdle(): Promise<void> {
  for (const locale of SUPPORTED_LOCALES) {
    if (catalogues.has(locale)) continue
    await idleMoment()
    await loadLocale(locale)
  }
}

function idleMoment(): Promise<void> {
  return new Promise((resolve) => {
    if (typeof requestIdleCallback === 'function') requestIdleCallback(() => resolve())
    else setTimeout(resolve, IDLE_FALLBACK_MS)
  })
}

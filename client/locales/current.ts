/** The language that this window shows, and the texts that are in memory. */

import { readonly, shallowReactive, shallowRef } from 'vue'
import { type Texts, FAILURE_TEXTS, fetchTexts } from './catalogues'
import {
  FALLBACK_LOCALE,
  type Locale,
  readInitialLocale,
  storeLocaleChoice,
  SUPPORTED_LOCALES,
} from './choice'

const NO_TEXTS: Texts = new Map()
/** Where the browser can't report idle time, the other languages wait this long for each other. */
const IDLE_FALLBACK_MS = 1000

const current = shallowRef(readInitialLocale())
/** Whatever shows a text is renewed when the language changes and when its texts arrive. */
const catalogues = shallowReactive(new Map<Locale, Texts>([[FALLBACK_LOCALE, FAILURE_TEXTS]]))
const loads = new Map<Locale, Promise<void>>()

export const currentLocale = readonly(current)

export function getCurrentLocale(): Locale {
  return current.value
}

export function setLocale(locale: Locale): void {
  current.value = locale
  storeLocaleChoice(locale)
  document.documentElement.lang = locale
  void loadLocale(locale)
}

/** The texts that a language has itself, without the English ones that stand in for the others. */
export function ownTexts(locale: Locale = current.value): Texts {
  return catalogues.get(locale) ?? NO_TEXTS
}

/** A failure is only logged: the next call tries again. */
function loadTexts(locale: Locale): Promise<void> {
  const running = loads.get(locale)
  if (running) return running
  const load = fetchTexts(locale)
    .then((texts) => void catalogues.set(locale, texts))
    .catch((error: unknown) => {
      loads.delete(locale)
      console.warn(`[Locales] the texts of ${locale} could not be loaded`, error)
    })
  loads.set(locale, load)
  return load
}

/**
 * Brings a language's texts into memory, and the English ones that stand in for what it lacks. The
 * start-up awaits this before it mounts.
 */
export async function loadLocale(locale: Locale = current.value): Promise<void> {
  await Promise.all([loadTexts(locale), loadTexts(FALLBACK_LOCALE)])
}

/** Brings in the other languages one by one in idle moments, so that a later change needs no request. */
export async function loadOthersWhenIdle(): Promise<void> {
  for (const locale of SUPPORTED_LOCALES) {
    if (loads.has(locale)) continue
    await idleMoment()
    await loadTexts(locale)
  }
}

function idleMoment(): Promise<void> {
  return new Promise((resolve) => {
    if (typeof requestIdleCallback === 'function') requestIdleCallback(() => resolve())
    else setTimeout(resolve, IDLE_FALLBACK_MS)
  })
}

// Unit tests look texts up without a start-up that waits for them.
if (import.meta.env.MODE === 'test') await loadTexts(FALLBACK_LOCALE)

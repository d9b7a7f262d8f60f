/** The language that this window shows, and the texts that are in memory. */

import { createLatest } from '@shared/util/latest'
import { readonly, shallowReactive, shallowRef } from 'vue'
import {
  type Texts,
  FAILURE_TEXTS,
  fetchTexts,
  type GuestPart,
  hasPart,
  TEXT_PARTS,
  type TextPart,
} from './catalogues'
import { FALLBACK_LOCALE, type Locale, readInitialLocale, storeLocaleChoice } from './choice'

const NO_TEXTS: Texts = new Map()

const current = shallowRef(readInitialLocale())
/** Whatever shows a text is renewed when the language changes and when its texts arrive. */
const catalogues = shallowReactive(new Map<Locale, Texts>([[FALLBACK_LOCALE, FAILURE_TEXTS]]))
const loads = new Map<`${Locale}/${TextPart}`, Promise<void>>()

export const currentLocale = readonly(current)

export function getCurrentLocale(): Locale {
  return current.value
}

export function setLocale(locale: Locale): void {
  current.value = locale
  storeLocaleChoice(locale)
  document.documentElement.lang = locale
  loadLocale(locale).catch(warnAbout(FALLBACK_LOCALE))
}

/** The texts that a language has itself, without the English ones that stand in for the others. */
export function ownTexts(locale: Locale = current.value): Texts {
  return catalogues.get(locale) ?? NO_TEXTS
}

/** After a failure the next call tries again. */
function loadPart(locale: Locale, part: TextPart): Promise<void> {
  const name = `${locale}/${part}` as const
  const load =
    loads.get(name) ??
    fetchTexts(locale, part).then(
      (texts) => void catalogues.set(locale, new Map([...ownTexts(locale), ...texts])),
      (error: unknown) => {
        loads.delete(name)
        throw error
      },
    )
  loads.set(name, load)
  return load
}

const loadWhole = (locale: Locale): Promise<unknown> =>
  Promise.all(TEXT_PARTS.map((part) => loadPart(locale, part)))

const choices = createLatest()

/** Changes to a language that a person has picked, once its texts are there. False when they can't be had. */
export async function chooseLocale(locale: Locale): Promise<boolean> {
  const isCurrent = choices.begin()
  try {
    await loadWhole(locale)
  } catch (error) {
    warnAbout(locale)(error)
    return !isCurrent()
  }
  if (isCurrent()) setLocale(locale)
  return true
}

const warnAbout = (locale: Locale) => (error: unknown) =>
  console.warn(`[Locales] the texts of ${locale} could not be loaded`, error)

/** Fails only without the English texts: they stand in for any other language. */
async function loadWithFallback(locale: Locale, load: (locale: Locale) => Promise<unknown>): Promise<void> {
  await Promise.all([load(locale).catch(warnAbout(locale)), load(FALLBACK_LOCALE)])
}

/** The start-up awaits this before it mounts. */
export const loadFirstTexts = (): Promise<void> =>
  loadWithFallback(current.value, (locale) => loadPart(locale, 'first'))

/** Brings all texts of a language into memory, and the English ones that stand in for what it lacks. */
export const loadLocale = (locale: Locale = current.value): Promise<void> =>
  loadWithFallback(locale, loadWhole)

/** Fetches code that may show any text, side by side with the texts; fails when either does. */
export async function withAllTexts<Loaded>(load: () => Promise<Loaded>): Promise<Loaded> {
  const [loaded] = await Promise.all([load(), loadLocale()])
  return loaded
}

/** The same for a call's guest and a viewer. A language without such a part comes whole. */
export async function withGuestTexts<Loaded>(part: GuestPart, load: () => Promise<Loaded>): Promise<Loaded> {
  const loadTexts = (locale: Locale) => (hasPart(locale, part) ? loadPart(locale, part) : loadWhole(locale))
  const [loaded] = await Promise.all([load(), loadWithFallback(current.value, loadTexts)])
  return loaded
}

// Unit tests look texts up without a start-up that waits for them.
if (import.meta.env.MODE === 'test') await loadWhole(FALLBACK_LOCALE)

/** Voice catalogues in local storage, one for each scope, region and interface locale. */
import * as v from 'valibot'
import { readStored } from '@/core/platform'
import type { TtsCatalogHeader, TtsCatalogScope } from './catalog'

const LIFETIME_MS = 86_400_000

const cacheRecord = v.object({ savedAt: v.number(), catalog: v.unknown() })

const normalizeTtsRegion = (region: unknown): 'cn' | 'global' =>
  String(region).toLowerCase() === 'cn' ? 'cn' : 'global'

const ttsCatalogCacheKey = (scope: TtsCatalogScope, region: unknown, locale: string): string =>
  `rovuze_tts_catalog_v3:${scope}:${normalizeTtsRegion(region)}:${locale}`

/** Only a catalogue that was made for this region and locale counts, and only for a day. */
export function readCachedTtsCatalog<T extends TtsCatalogHeader>(
  scope: TtsCatalogScope,
  region: string,
  locale: string,
  parse: (value: unknown) => T | null,
): T | null {
  const record = readStored(ttsCatalogCacheKey(scope, region, locale), cacheRecord)
  if (!record || Date.now() - record.savedAt > LIFETIME_MS) return null
  const catalog = parse(record.catalog)
  const fits = catalog?.locale === locale && normalizeTtsRegion(catalog.region) === normalizeTtsRegion(region)
  return fits ? catalog : null
}

export function cacheTtsCatalog(catalog: TtsCatalogHeader): void {
  try {
    const key = ttsCatalogCacheKey(catalog.scope, catalog.region, catalog.locale)
    localStorage.setItem(key, JSON.stringify({ savedAt: Date.now(), catalog }))
  } catch {
    // The catalogue in memory serves this run; the next one asks again.
  }
}

export function dropCachedTtsCatalog(scope: TtsCatalogScope, region: string, locale: string): void {
  try {
    localStorage.removeItem(ttsCatalogCacheKey(scope, region, locale))
  } catch {
    // Nothing can be read from such a storage either.
  }
}

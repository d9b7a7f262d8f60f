/** The voices of calls: a catalogue for each region, since a guest may be visiting the other one. */
import { shallowReactive } from 'vue'
import { fieldsOf } from '@shared/util/record'
import { getCurrentRegion, type Region } from '@/core/region'
import { getCurrentLocale } from '@/locales'
import {
  parseSpeechShareTtsCatalog,
  type SpeechShareTtsCatalog,
  TTS_CATALOG_MIN_SCHEMA_VERSION,
} from '@/realtime/speech'
import { callLinkApi } from '../api/callLinkApi'

/**
 * How long a loaded catalogue is given out without asking again.
 */
const FRESH_MS = 15_000

export type CallTtsCatalog = SpeechShareTtsCatalog

/**
 * The request that is running, with the language it was started for. Its identity tells whether it
 * has been overtaken.
 */
interface Load {
  locale: string
  done: Promise<CallTtsCatalog | null>
}

const createRecord = () => ({
  shown: shallowReactive({ catalog: null as CallTtsCatalog | null, failedLocale: '' }),
  loadedLocale: '',
  loadedAt: 0,
  inflight: null as Load | null,
})

const records: Record<Region, ReturnType<typeof createRecord>> = {
  cn: createRecord(),
  global: createRecord(),
}

/** It has the shape of the audiences' catalogue, without that one's versions, and is read like it. */
function parseCallCatalog(answer: unknown): CallTtsCatalog | null {
  const { scope, targets, voices } = fieldsOf(answer)
  if (scope !== 'call_link') return null
  // Supplies what the shared parser expects and this answer lacks. The scope was checked above, as
  // the parser gets to see the replaced one.
  const header = {
    scope: 'speechShare',
    schemaVersion: TTS_CATALOG_MIN_SCHEMA_VERSION,
    catalogVersion: scope,
  }
  return parseSpeechShareTtsCatalog({ ...header, targets, voices })
}

async function fetchCatalog(region: Region): Promise<CallTtsCatalog | null> {
  try {
    return parseCallCatalog(await callLinkApi.getTtsCatalog(region))
  } catch (error) {
    console.warn('[tts-catalog] call_link catalog refresh failed', error)
    // A failed request and an unreadable catalogue both end as null, so those who wait need no
    // handling of errors.
    return null
  }
}

function settle(region: Region, locale: string, catalog: CallTtsCatalog | null): void {
  const record = records[region]
  // Cleared first, so that the load started on the next line for a changed language can take its
  // place.
  record.inflight = null
  if (locale !== getCurrentLocale()) return void loadCallLinkTtsCatalog(region)
  if (catalog) {
    record.loadedLocale = locale
    record.loadedAt = Date.now()
    record.shown.catalog = catalog
  } else if (!record.shown.catalog) {
    // Shown as failed only while there is nothing to show. Otherwise the old catalogue stays, and
    // since loadedAt isn't renewed, the next call asks again.
    record.shown.failedLocale = locale
  }
}

/** Never fails, and never takes a catalogue away. */
export function loadCallLinkTtsCatalog(region = getCurrentRegion()): Promise<CallTtsCatalog | null> {
  const record = records[region]
  const locale = getCurrentLocale()
  const isFresh = record.loadedLocale === locale && Date.now() - record.loadedAt < FRESH_MS
  if (isFresh) return Promise.resolve(record.shown.catalog)
  // Callers for the same language share one request. A request for another language is overtaken
  // by a new one.
  if (record.inflight?.locale === locale) return record.inflight.done
  const load: Load = {
    locale,
    done: fetchCatalog(region).then((catalog) => {
      // An overtaken load changes nothing, but its callers still get whatever is shown by then.
      // That may be null, or an older catalogue after a failure.
      if (record.inflight === load) settle(region, locale, catalog)
      return record.shown.catalog
    }),
  }
  record.inflight = load
  // A new try counts as loading again, not as failed.
  record.shown.failedLocale = ''
  return load.done
}

/** What is there now. One of another interface language is replaced in the background. */
export function readCallCatalog(region = getCurrentRegion()): CallTtsCatalog | null {
  const { shown, loadedLocale, inflight } = records[region]
  const locale = getCurrentLocale()
  // Compares the language of the running load, or else of the loaded catalogue. With "en-US"
  // loaded and "de-DE" current, the first read starts a load and further reads find it running. If
  // nothing was loaded yet, reading starts nothing, and age alone doesn't either.
  if ((inflight?.locale ?? (loadedLocale || locale)) !== locale) void loadCallLinkTtsCatalog(region)
  return shown.catalog
}

export const isCallLinkCatalogLoaded = (region?: Region): boolean => readCallCatalog(region) !== null

/**
 * A failure counts for the language it happened in, so after a change of language it no longer
 * shows.
 */
export const hasCallCatalogFailed = (region = getCurrentRegion()): boolean =>
  records[region].shown.failedLocale === getCurrentLocale()

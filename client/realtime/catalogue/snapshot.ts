/**
 * The one catalogue snapshot of the client. It belongs to the current region: every read first checks
 * the region and, after a change, takes that region's cached copy or the built-in catalogue.
 */
import { shallowRef } from 'vue'
import { getCatalog } from '@shared/service/realtime'
import { callService, outcomeOf } from '@/core/http'
import { getCurrentRegion } from '@/core/region'
import type { RealtimeCatalog } from './catalog'
import { buildLegacyFallbackCatalog } from './fallbackCatalog'
import { parseRealtimeCatalog } from './parseCatalog'

const cacheKey = (region: string): string => `rovuze_realtime_catalog_v1:${region}`

/** The catalogue is large, and a start wants it more than once: whoever asks so soon after another shares the answer. */
const SHARED_FOR_MS = 30_000
const ASK_AGAIN_MS = 5000
const LONGEST_PAUSE_MS = 60_000

interface Snapshot {
  readonly region: string
  readonly catalog: RealtimeCatalog
}

const snapshot = shallowRef<Snapshot>(loadSnapshot(getCurrentRegion()))
/** The answer may take minutes on a thin line. Until it is there, `answeredAt` is missing. */
let newest: { region: string; answeredAt?: number; answer: Promise<void> } | null = null
let nextTry: ReturnType<typeof setTimeout> | undefined
let pauseMs = ASK_AGAIN_MS

function loadSnapshot(region: string): Snapshot {
  return { region, catalog: readCache(region) ?? buildLegacyFallbackCatalog(region) }
}

function readCache(region: string): RealtimeCatalog | null {
  try {
    const stored = localStorage.getItem(cacheKey(region))
    if (stored === null) return null
    const catalog = parseRealtimeCatalog(JSON.parse(stored))
    if (!catalog) throw new Error('not a catalogue')
    return catalog
  } catch (error) {
    console.warn('[realtime-catalog] failed to load cached catalog', error)
    return null
  }
}

function writeCache(region: string, catalog: RealtimeCatalog): void {
  try {
    localStorage.setItem(cacheKey(region), JSON.stringify(catalog))
  } catch (error) {
    console.warn('[realtime-catalog] failed to persist catalog', error)
  }
}

function currentSnapshot(): Snapshot {
  const region = getCurrentRegion()
  if (snapshot.value.region !== region) snapshot.value = loadSnapshot(region)
  return snapshot.value
}

/** The current catalogue. Reading it inside a computed value or a template follows its replacement. */
export function getRealtimeCatalog(): RealtimeCatalog {
  return currentSnapshot().catalog
}

async function load(region: string): Promise<void> {
  try {
    const catalog = parseRealtimeCatalog(await callService(getCatalog, {}, { showError: false }))
    pauseMs = ASK_AGAIN_MS
    // An answer for a region that was left meanwhile belongs to nobody.
    if (catalog && getCurrentRegion() === region) {
      snapshot.value = { region, catalog }
      writeCache(region, catalog)
    }
  } catch (error) {
    console.warn('[realtime-catalog] refresh failed, keeping current snapshot', error)
    newest = null
    // Without it, languages have no names.
    if (outcomeOf(error) !== 'refused') {
      clearTimeout(nextTry)
      nextTry = setTimeout(refreshRealtimeCatalog, pauseMs)
      pauseMs = Math.min(2 * pauseMs, LONGEST_PAUSE_MS)
    }
  }
}

/**
 * Asks the service for the catalogue of the current region. Never fails: the old snapshot stays. After a word of the
 * service that it has changed, no earlier answer `mayBeShared`.
 */
export async function refreshRealtimeCatalog({ mayBeShared = true } = {}): Promise<RealtimeCatalog> {
  const { region } = currentSnapshot()
  const isOld = newest?.answeredAt !== undefined && Date.now() - newest.answeredAt >= SHARED_FOR_MS
  if (newest?.region !== region || isOld || !mayBeShared) newest = { region, answer: load(region) }
  const question = newest
  await question.answer
  question.answeredAt ??= Date.now()
  return getRealtimeCatalog()
}

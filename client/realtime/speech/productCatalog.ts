/**
 * The voices that the client offers for its own playback: one snapshot, which belongs to the current
 * region and interface locale and is replaced when either changes.
 */
import { computed, shallowRef } from 'vue'
import { getCurrentRegion } from '@/core/region'
import { getCurrentLocale } from '@/locales'
import { parseProductTtsCatalog, type ProductTtsCatalog } from './catalog'
import { cacheTtsCatalog, dropCachedTtsCatalog, readCachedTtsCatalog } from './catalogCache'
import { isTtsCatalogNotReady, ttsApi } from './ttsApi'

/** `notReady`: the service is still building its catalogue. */
export type TtsCatalogStatus = 'loading' | 'ready' | 'unavailable' | 'notReady'

interface CatalogState {
  readonly region: string
  readonly locale: string
  readonly catalog: ProductTtsCatalog | null
  readonly status: TtsCatalogStatus
}

export const PRODUCT_TTS_CATALOG_REFRESH_INTERVAL_MS = 15_000

const state = shallowRef(restore(getCurrentRegion(), getCurrentLocale()))
/** ms since the epoch; 0 for none since region or locale changed. */
let lastAttempt = 0
let pending: Promise<ProductTtsCatalog | null> | null = null

function restore(region: string, locale: string): CatalogState {
  const catalog = readCachedTtsCatalog('product', region, locale, parseProductTtsCatalog)
  return { region, locale, catalog, status: catalog ? 'ready' : 'unavailable' }
}

const isCurrent = ({ region, locale }: CatalogState): boolean =>
  region === getCurrentRegion() && locale === getCurrentLocale()

function currentState(): CatalogState {
  if (!isCurrent(state.value)) {
    lastAttempt = 0
    // What is on its way belongs to the place that was left.
    pending = null
    state.value = restore(getCurrentRegion(), getCurrentLocale())
  }
  return state.value
}

/** The catalogue while it may be relied on, else null. */
export function getReadyProductCatalog(): ProductTtsCatalog | null {
  const { status, catalog } = currentState()
  return status === 'ready' ? catalog : null
}

export const productTtsCatalog = computed(() => state.value.catalog)
export const productTtsCatalogStatus = computed(() => state.value.status)

/** Never fails. Without `force` a ready catalogue is asked for again after 15 seconds at the earliest. */
export function refreshProductTtsCatalog(force = false): Promise<ProductTtsCatalog | null> {
  const { catalog, status } = currentState()
  const isFresh = Date.now() - lastAttempt < PRODUCT_TTS_CATALOG_REFRESH_INTERVAL_MS
  if (!force && catalog && status === 'ready' && isFresh) return Promise.resolve(catalog)
  if (pending) return pending
  if (!catalog && status !== 'notReady') state.value = { ...state.value, status: 'loading' }
  const refresh = load(state.value).finally(() => {
    if (pending === refresh) pending = null
  })
  pending = refresh
  return refresh
}

async function load(asked: CatalogState): Promise<ProductTtsCatalog | null> {
  try {
    const catalog = parseProductTtsCatalog(await ttsApi.fetchProductCatalog())
    if (!catalog) throw new Error('The answer is no product voice catalogue')
    if (!isCurrent(asked)) return null
    lastAttempt = Date.now()
    state.value = { ...asked, catalog, status: 'ready' }
    cacheTtsCatalog(catalog)
    return catalog
  } catch (error) {
    console.warn('[tts-catalog] product catalog refresh failed', error)
    if (!isCurrent(asked)) return null
    lastAttempt = Date.now()
    return keepAfterFailure(asked, isTtsCatalogNotReady(error))
  }
}

function keepAfterFailure(asked: CatalogState, isNotReady: boolean): ProductTtsCatalog | null {
  const { catalog, status } = state.value
  if (isNotReady) {
    dropCachedTtsCatalog('product', asked.region, asked.locale)
    state.value = { ...asked, catalog: null, status: 'notReady' }
    return null
  }
  if (status !== 'notReady') state.value = { ...state.value, status: catalog ? 'ready' : 'unavailable' }
  return catalog
}

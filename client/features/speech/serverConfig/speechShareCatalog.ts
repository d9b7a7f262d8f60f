/** The voices for audiences: one catalogue, which belongs to the current region and interface locale. */
import { computed, shallowRef } from 'vue'
import { getCurrentRegion } from '@/core/region'
import { getCurrentLocale } from '@/locales'
import {
  cacheTtsCatalog,
  dropCachedTtsCatalog,
  isTtsCatalogNotReady,
  parseSpeechShareTtsCatalog,
  readCachedTtsCatalog,
  type SpeechShareTtsCatalog,
  ttsApi,
  type TtsCatalogStatus,
} from '@/realtime/speech'

interface CatalogState {
  readonly region: string
  readonly locale: string
  readonly catalog: SpeechShareTtsCatalog | null
  readonly status: TtsCatalogStatus
}

const state = shallowRef<CatalogState | null>(null)
let pending: Promise<SpeechShareTtsCatalog | null> | null = null

const isCurrent = ({ region, locale }: CatalogState): boolean =>
  region === getCurrentRegion() && locale === getCurrentLocale()

function currentState(): CatalogState {
  if (state.value && isCurrent(state.value)) return state.value
  const [region, locale] = [getCurrentRegion(), getCurrentLocale()]
  const cached = readCachedTtsCatalog('speechShare', region, locale, parseSpeechShareTtsCatalog)
  // A task goes on speaking: only the voices' names differ from one interface language to another.
  const standIn = state.value?.region === region ? state.value.catalog : null
  // What is on its way belongs to the place that was left.
  pending = null
  state.value = { region, locale, catalog: cached ?? standIn, status: cached ? 'ready' : 'unavailable' }
  return state.value
}

function update(change: Partial<CatalogState>): void {
  state.value = { ...currentState(), ...change }
}

export const getSpeechShareTtsCatalog = (): SpeechShareTtsCatalog | null => currentState().catalog
export const speechShareTtsCatalog = computed(getSpeechShareTtsCatalog)
export const speechShareTtsCatalogStatus = computed(() => currentState().status)

/** Never fails. */
export function refreshSpeechShareTtsCatalog(force = false): Promise<SpeechShareTtsCatalog | null> {
  const asked = currentState()
  if (!force && asked.catalog && asked.status === 'ready') return Promise.resolve(asked.catalog)
  if (pending) return pending
  if (!asked.catalog && asked.status !== 'notReady') update({ status: 'loading' })
  const refresh = load(asked).finally(() => {
    if (pending === refresh) pending = null
  })
  pending = refresh
  return refresh
}

async function load(asked: CatalogState): Promise<SpeechShareTtsCatalog | null> {
  try {
    const catalog = parseSpeechShareTtsCatalog(await ttsApi.fetchCatalog('speechShare'))
    if (!catalog) throw new Error('The answer is no catalogue of audience voices')
    cacheTtsCatalog(catalog)
    if (!isCurrent(asked)) return null
    update({ catalog, status: 'ready' })
    return catalog
  } catch (error) {
    console.warn('[tts-catalog] speech share catalog refresh failed', error)
    return isCurrent(asked) ? keepAfterFailure(error) : null
  }
}

function keepAfterFailure(error: unknown): SpeechShareTtsCatalog | null {
  const { region, locale, catalog, status } = currentState()
  if (isTtsCatalogNotReady(error)) {
    dropCachedTtsCatalog('speechShare', region, locale)
    update({ catalog: null, status: 'notReady' })
    return null
  }
  // One that stands in for another language's isn't ready now either, so the next refresh asks again.
  if (!catalog && status !== 'notReady') update({ status: 'unavailable' })
  return catalog
}

/** The catalogue that the client builds by itself until the service has published one. */
import { BUILT_IN_REALTIME_MODELS, BUILT_IN_SPEECH_SHARE_MODELS } from './builtInModels'
import type { PairTargetEntry, PairsBySource, RealtimeCatalog } from './catalog'
import { REALTIME_V11B2_LANGUAGES, REALTIME_V11_LANGUAGES } from './languageLists'

/**
 * The languages that 1.0 takes as a source. A source outside the core four reaches only `en` and
 * `zh`, so the relation is not symmetric: `de` to `en` passes, `en` to `de` does not.
 */
const V10_SOURCES: ReadonlySet<string> = new Set([
  'en',
  'zh',
  'ja',
  'ko',
  'de',
  'fr',
  'ru',
  'it',
  'es',
  'yue',
])
const V10_CORE: ReadonlySet<string> = new Set(['en', 'zh', 'ja', 'ko'])
const V11: ReadonlySet<string> = new Set(REALTIME_V11_LANGUAGES)
const V11B2: ReadonlySet<string> = new Set(REALTIME_V11B2_LANGUAGES)

/** Whether model 1.0 translates from one language to the other. */
export function isLegacyV10Pair(source: string, target: string): boolean {
  if (source === target || !V10_SOURCES.has(source)) return false
  // `ru` is the one target outside the core, and only from `zh`: `ja` to `ru` is refused.
  if (V10_CORE.has(source)) return V10_CORE.has(target) || (source === 'zh' && target === 'ru')
  return target === 'en' || target === 'zh'
}

export function getRegionModelOrder(region: string): readonly string[] {
  return region === 'cn' ? ['1.1', '1.1B2', '1.0'] : ['1.1', '1.1B2']
}

export function getPairModelOrder(source: string, target: string, region: string): readonly string[] {
  // The first model that serves a pair becomes its default, so this order makes 1.1B2 the default
  // between `zh` and `en` in `cn`.
  const chineseAndEnglish = (source === 'zh' && target === 'en') || (source === 'en' && target === 'zh')
  return region === 'cn' && chineseAndEnglish ? ['1.1B2', '1.1', '1.0'] : getRegionModelOrder(region)
}

function servesPair(model: string, source: string, target: string): boolean {
  if (model === '1.0') return isLegacyV10Pair(source, target)
  // Any code other than 1.0 and 1.1B2 is judged by the 1.1 list.
  const languages = model === '1.1B2' ? V11B2 : V11
  return languages.has(source) && languages.has(target)
}

function buildPairs(region: string): PairsBySource {
  // `yue` is not in the 1.1 list and is added for 1.0, which takes it as a source only.
  const universe = [...REALTIME_V11_LANGUAGES, 'yue']
  const bySource: Record<string, { targets: Record<string, PairTargetEntry> }> = {}
  for (const source of universe) {
    const targets: Record<string, PairTargetEntry> = {}
    for (const target of universe) {
      if (target === source) continue
      const candidates = getPairModelOrder(source, target, region).filter((model) =>
        servesPair(model, source, target),
      )
      if (candidates.length > 0) targets[target] = { candidates, defaultModel: candidates[0] }
    }
    // Drops a source that no model serves. Outside `cn` that is `yue`, because 1.0 is not among
    // the candidates there.
    if (Object.keys(targets).length > 0) bySource[source] = { targets }
  }
  return bySource
}

/**
 * Models and pairs follow the same region, so 1.0 is neither listed nor a candidate outside `cn`.
 * Each call builds the whole catalogue anew.
 */
export function buildLegacyFallbackCatalog(region: string): RealtimeCatalog {
  const order = getRegionModelOrder(region)
  return {
    catalogVersion: 'legacy-fallback-v1',
    generatedAt: Date.now(),
    source: 'legacy_fallback',
    stale: true,
    models: BUILT_IN_REALTIME_MODELS.filter((model) => order.includes(model.publicModelCode)),
    modes: {
      pair: { enabled: true, bySource: buildPairs(region) },
      speech: { enabled: false },
      speechShare: { enabled: true, models: BUILT_IN_SPEECH_SHARE_MODELS },
    },
  }
}

/*
 * Builds the catalogue of interpretation models and languages for a region and serves it from
 * memory afterwards. For each source and target, candidatesOf puts the models in order of
 * preference and serves strikes out those that cannot handle the pair. What remains becomes the
 * pair's candidates, the first being its default. The order of the lists therefore matters and is
 * not only for show.
 */
import * as calls from '../../../src/shared/service/realtime'
import { serve } from '../contract'
import type { Routes } from '../http'
import { regionOf } from '../login'
import { translationsOf } from '../wording'
import { FEWER_LANGUAGES, LANGUAGES, namesOf } from './languages'

const FULL_ASSISTANT = { aiAssistant: { supported: true, supportsKeywords: true, supportsContext: true } }

/**
 * The extra fields are spread last, so they can replace a default, as the first model does with
 * its endpoint.
 */
const model = (publicModelCode: string, displayName: string, description: string, more: object = {}) => ({
  publicModelCode,
  displayName,
  displayNames: { 'en-US': displayName },
  description,
  descriptions: { 'en-US': description, ...translationsOf(description) },
  wsEndpoint: '/api/ws/asr',
  visible: true,
  available: true,
  ...more,
})

const MODELS = [
  model('1.0', 'Talun 2.5', 'Optimized for daily conversations with faster speed in China region', {
    wsEndpoint: '/api/ws/speech',
  }),
  model(
    '1.1',
    'Dorvin 2.5',
    'Recommended for professional scenarios with higher accuracy, AI assistant support, and global availability',
    { capabilities: FULL_ASSISTANT },
  ),
  model(
    '1.1B2',
    'Quessa 2.5',
    'Real-time transcription built for rapid response and precise understanding, with full AI Assistant support.',
    { capabilities: FULL_ASSISTANT },
  ),
]

/** Languages that the oldest model knows: the first four among each other, the rest with two of them. */
const OLD_LANGUAGES = ['zh', 'en', 'ja', 'ko', 'de', 'fr', 'ru', 'it', 'es', 'yue']

/**
 * Direction matters for '1.0': "de" to "en" is served, as the target is one of the first two, but
 * "en" to "de" is not. From "zh" to "ru" is the one exception.
 */
function serves(code: string, source: string, target: string): boolean {
  if (code === '1.0') {
    const from = OLD_LANGUAGES.indexOf(source)
    const to = OLD_LANGUAGES.indexOf(target)
    const isAmongFirst = from < 4 && (to < 4 || (source === 'zh' && target === 'ru'))
    // indexOf gives -1 for an unknown language, which would pass the "below 4" and "below 2"
    // tests, so both positions are checked here too.
    return from >= 0 && to >= 0 && (isAmongFirst || to < 2)
  }
  // Any code other than '1.0' and '1.1' gets the shorter list, so a new model needs its own case
  // here.
  const languages = code === '1.1' ? LANGUAGES : FEWER_LANGUAGES
  return languages.includes(source) && languages.includes(target)
}

function candidatesOf(region: string, source: string, target: string): string[] {
  // Sorting makes both directions match: "zh" to "en" and "en" to "zh" each give "en,zh".
  const isMainPair = [source, target].toSorted().join() === 'en,zh'
  const order = region === 'cn' ? ['1.1', '1.1B2', '1.0'] : ['1.1', '1.1B2']
  const preferred = region === 'cn' && isMainPair ? ['1.1B2', '1.1', '1.0'] : order
  // filter keeps the order, so the most preferred model that serves the pair comes first.
  return preferred.filter((code) => serves(code, source, target))
}

function buildCatalogue(region: string) {
  const languages = region === 'cn' ? [...LANGUAGES, 'yue'] : LANGUAGES
  // Leaves out the source itself and targets that no model serves, so each listed target has a
  // defaultModel. A source without targets would still be listed, with an empty set.
  const targetsOf = (source: string) =>
    languages
      .filter((target) => target !== source)
      .map((target) => [target, candidatesOf(region, source, target)] as const)
      .filter(([, candidates]) => candidates.length > 0)
      .map(([target, candidates]) => [target, { candidates, defaultModel: candidates[0] }] as const)
  // Models differ in the languages they can hear; the targets offered are the same for each.
  const presentation = (publicModelCode: string, sourceLangs: readonly string[]) => ({
    publicModelCode,
    sourceLangs,
    targetLangs: LANGUAGES,
    maxTargetLangs: 10,
    allowAutoSource: true,
  })
  return {
    catalogVersion: 'local-1',
    generatedAt: Date.now(),
    source: 'local',
    stale: false,
    models: MODELS.filter(({ publicModelCode }) => region === 'cn' || publicModelCode !== '1.0'),
    modes: {
      pair: {
        enabled: true,
        bySource: Object.fromEntries(
          languages.map((source) => [source, { targets: Object.fromEntries(targetsOf(source)) }]),
        ),
      },
      speech: { enabled: false },
      speechShare: {
        enabled: true,
        models: [presentation('1.1', LANGUAGES), presentation('1.1B2', FEWER_LANGUAGES)],
      },
    },
    languages: languages.map((code) => {
      const displayNames = namesOf(code)
      return { code, name: displayNames['en-US'], shortName: code.toUpperCase(), displayNames, enabled: true }
    }),
  }
}

/** The interpretation models and languages, which differ by region. */
export function catalogueRoutes(): Routes {
  // One catalogue per region, kept as long as these routes exist. Its generatedAt is thus the time
  // of the first request from that region, not of the current one.
  const built = new Map<string, ReturnType<typeof buildCatalogue>>()
  return serve(calls, {
    'GET /realtime/catalog'(call) {
      const region = regionOf(call)
      const catalogue = built.get(region) ?? buildCatalogue(region)
      built.set(region, catalogue)
      return { data: catalogue }
    },
  })
}

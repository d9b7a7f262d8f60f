/** Checks a catalogue that came from the service or the cache, and reduces it to what can be offered. */
import { isRecord } from '@shared/util/record'
import {
  type AiAssistantCapability,
  type CatalogLanguage,
  type CatalogMode,
  type CatalogModeKey,
  DEFAULT_MAX_TARGET_LANGS,
  type LocalizedText,
  type PairTargetEntry,
  type PairTargets,
  type PairsBySource,
  type RealtimeCatalog,
  type RealtimeModelEntry,
  type SpeechShareModelEntry,
} from './catalog'
import { normalizeModelCode } from './modelCodes'

/**
 * The values are unknown on purpose: each parser below has to check a field's type before it can
 * use it.
 */
type Fields = Readonly<Record<string, unknown>>

/**
 * Only these keys are copied from the input; a mode under any other name is dropped.
 */
const MODE_KEYS: readonly CatalogModeKey[] = [
  'pair',
  'one_way',
  'call_link',
  'multi_target',
  'speechShare',
  'speech',
]

/**
 * Nothing is converted: a number becomes undefined, not its digits. An empty string passes, which
 * is why codes are checked for it separately.
 */
const text = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined)

/**
 * Broken elements are dropped one by one, so a single bad entry doesn't cost the whole list.
 */
const records = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isRecord) : [])

/** An entry without a code would pass for the default model. */
const withCode = (entry: { readonly publicModelCode: string }): boolean => entry.publicModelCode !== ''

/**
 * Order and duplicates stay as they came. Order matters because the first candidate may become the
 * default.
 */
const codes = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((code): code is string => typeof code === 'string' && code !== '') : []

/**
 * Keeps a missing list (undefined) apart from one that names nothing (empty). `chooseDefault` and
 * `getAutomaticModel` follow a list even when it is empty.
 */
const optionalCodes = (value: unknown): string[] | undefined =>
  Array.isArray(value) ? codes(value) : undefined

function localized(value: unknown): LocalizedText | undefined {
  if (!isRecord(value)) return undefined
  // Only the texts that aren't strings are lost; the other locales remain usable.
  return Object.fromEntries(
    Object.entries(value).filter((entry): entry is [string, string] => typeof entry[1] === 'string'),
  )
}

/**
 * Undefined means that the catalogue says nothing, and `getModelAiAssistantCapability` then asks
 * the built-in list. An `aiAssistant` of null is a statement: this model has no assistant.
 */
function parseCapabilities(value: unknown): RealtimeModelEntry['capabilities'] {
  if (!isRecord(value)) return undefined
  const assistant = value.aiAssistant
  if (!isRecord(assistant)) return { aiAssistant: null }
  // Only a literal true switches an ability on; 1 or the string `true` counts as false.
  const capability: AiAssistantCapability = {
    supported: assistant.supported === true,
    supportsKeywords: assistant.supportsKeywords === true,
    supportsContext: assistant.supportsContext === true,
  }
  return { aiAssistant: capability }
}

/**
 * A mode whose scores aren't a record keeps its key with null instead of disappearing.
 */
function parseScores(value: unknown): RealtimeModelEntry['translationModeScores'] {
  return isRecord(value)
    ? Object.fromEntries(
        Object.entries(value).map(([mode, scores]) => [mode, isRecord(scores) ? parseScore(scores) : null]),
      )
    : undefined
}

/**
 * The finite check is needed even for JSON, where a number such as 1e999 parses to Infinity.
 */
const score = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) ? value : null

/** A field that is there without a value means "not rated", an absent one leaves the built-in score. */
function parseScore(fields: Fields): { accuracy?: number | null; speed?: number | null } {
  // Spreading false adds no key, so absence survives: accuracy 4 alone gives just `accuracy`,
  // while a `speed` of `fast` gives `speed: null`.
  return {
    ...('accuracy' in fields && { accuracy: score(fields.accuracy) }),
    ...('speed' in fields && { speed: score(fields.speed) }),
  }
}

/**
 * A missing code becomes an empty string, which `withCode` removes afterwards. A model without a
 * literal true for both `visible` and `available` is kept but not offered, and normalization then
 * takes it out of the `pair` cells.
 */
function parseModel(fields: Fields): RealtimeModelEntry {
  return {
    publicModelCode: text(fields.publicModelCode) ?? '',
    displayName: text(fields.displayName),
    displayNames: localized(fields.displayNames),
    description: text(fields.description),
    descriptions: localized(fields.descriptions),
    capabilities: parseCapabilities(fields.capabilities),
    wsEndpoint: text(fields.wsEndpoint),
    visible: fields.visible === true,
    available: fields.available === true,
    translationModes: optionalCodes(fields.translationModes),
    speechShareTranslationMode: text(fields.speechShareTranslationMode),
    iconKey: text(fields.iconKey),
    iconUrl: text(fields.iconUrl),
    ...parseScore(fields),
    translationModeScores: parseScores(fields.translationModeScores),
  }
}

function parseSpeechShareModel(fields: Fields): SpeechShareModelEntry {
  // Zero, a negative number or a string such as `3` gives the default limit.
  const most = fields.maxTargetLangs
  return {
    publicModelCode: text(fields.publicModelCode) ?? '',
    sourceLangs: codes(fields.sourceLangs),
    targetLangs: codes(fields.targetLangs),
    maxTargetLangs: typeof most === 'number' && most > 0 ? most : DEFAULT_MAX_TARGET_LANGS,
    allowAutoSource: fields.allowAutoSource === true,
  }
}

function parsePairs(value: unknown): PairsBySource | undefined {
  if (!isRecord(value)) return undefined
  const bySource: Record<string, { targets: PairTargets }> = {}
  for (const [source, entry] of Object.entries(value)) {
    // A broken source or target is skipped alone; its neighbours are still read.
    if (!isRecord(entry) || !isRecord(entry.targets)) continue
    const targets: Record<string, PairTargetEntry> = {}
    for (const [target, cell] of Object.entries(entry.targets)) {
      if (!isRecord(cell)) continue
      targets[target] = {
        candidates: codes(cell.candidates),
        defaultModel: text(cell.defaultModel),
        automaticCandidates: optionalCodes(cell.automaticCandidates),
      }
    }
    // A source stays even when none of its cells was usable. For presentations this matters:
    // `getMultiTargetCandidates` sees a table that isn't empty and lets the cells decide.
    bySource[source] = { targets }
  }
  return bySource
}

/**
 * `models` stays undefined unless it is an array, so that a multi-target mode without its own list
 * can use the presentation models. For `speechShare`, normalization later turns the missing list
 * into an empty one.
 */
function parseMode(fields: Fields): CatalogMode {
  return {
    enabled: fields.enabled === true,
    bySource: parsePairs(fields.bySource),
    models: Array.isArray(fields.models)
      ? records(fields.models).map(parseSpeechShareModel).filter(withCode)
      : undefined,
    automaticCandidates: optionalCodes(fields.automaticCandidates),
  }
}

function parseLanguage(fields: Fields): CatalogLanguage {
  return {
    code: text(fields.code) ?? '',
    name: text(fields.name),
    shortName: text(fields.shortName),
    displayNames: localized(fields.displayNames),
    iconUrl: text(fields.iconUrl),
    iconKey: text(fields.iconKey),
    enabled: fields.enabled === true,
  }
}

/** The catalogue behind a value, or null when it lacks the models or the `pair` mode. */
export function parseRealtimeCatalog(value: unknown): RealtimeCatalog | null {
  // An empty `models` array passes; only a wrong shape is refused. On null the snapshot module
  // keeps its current catalogue after a request, or takes the built-in one when the cache was
  // read.
  if (!isRecord(value) || !Array.isArray(value.models) || !isRecord(value.modes)) return null
  const { modes } = value
  if (!isRecord(modes.pair)) return null
  const parsedModes: Partial<Record<CatalogModeKey, CatalogMode>> = {}
  for (const key of MODE_KEYS) {
    const mode = modes[key]
    // A mode that isn't a record is left out and so reads as unlisted, not as disabled: a broken
    // `one_way` is served by `pair`.
    if (isRecord(mode)) parsedModes[key] = parseMode(mode)
  }
  // The cache stores the reduced catalogue and is parsed through here again, so a second reduction
  // must not change the result.
  return normalizeRealtimeCatalog({
    catalogVersion: text(value.catalogVersion),
    generatedAt: typeof value.generatedAt === 'number' ? value.generatedAt : undefined,
    source: text(value.source),
    stale: value.stale === true,
    models: records(value.models).map(parseModel).filter(withCode),
    modes: parsedModes,
    languages: Array.isArray(value.languages)
      ? records(value.languages)
          .map(parseLanguage)
          .filter((language) => language.code !== '')
      : undefined,
  })
}

/**
 * Drops pair cells and presentation models that no offered model serves, and fixes each cell's
 * default. The other modes are filtered when they are read.
 */
export function normalizeRealtimeCatalog(catalog: RealtimeCatalog): RealtimeCatalog {
  // Models and cells may name the same model differently, so both sides are normalized before they
  // are compared: `1.1a` in one and `1.1` in the other meet at `1.1`.
  const offered = new Set(
    catalog.models
      .filter((model) => model.visible && model.available)
      .map((model) => normalizeModelCode(model.publicModelCode)),
  )
  // Only modes that are present are replaced, since adding an empty one would make it look listed.
  // The spreads build new objects and leave the given catalogue as it was.
  const { pair, speechShare } = catalog.modes
  return {
    ...catalog,
    modes: {
      ...catalog.modes,
      ...(pair && { pair: { ...pair, bySource: normalizePairs(pair.bySource ?? {}, offered) } }),
      ...(speechShare && {
        speechShare: {
          ...speechShare,
          models: (speechShare.models ?? []).filter((model) =>
            offered.has(normalizeModelCode(model.publicModelCode)),
          ),
        },
      }),
    },
  }
}

function normalizePairs(pairs: PairsBySource, offered: ReadonlySet<string>): PairsBySource {
  const bySource: Record<string, { targets: PairTargets }> = {}
  for (const [source, entry] of Object.entries(pairs)) {
    const targets: Record<string, PairTargetEntry> = {}
    for (const [target, cell] of Object.entries(entry.targets)) {
      // Duplicates are removed after normalizing, because different names can turn into one code.
      // If only 1.1 is offered, `1.1a`, `1.1`, `1.1g` become 1.1, 1.1, 1.1G, then 1.1, 1.1G, and
      // finally just 1.1.
      const candidates = [...new Set(cell.candidates.map(normalizeModelCode))].filter((code) =>
        offered.has(code),
      )
      if (candidates.length > 0) {
        targets[target] = { ...cell, candidates, defaultModel: chooseDefault(cell, candidates) }
      }
    }
    // Sources without remaining targets disappear, so each source in the result has at least one
    // target with a candidate.
    if (Object.keys(targets).length > 0) bySource[source] = { ...entry, targets }
  }
  return bySource
}

/** An automatic list decides alone: when none of its models is left, there is no default. */
function chooseDefault(cell: PairTargetEntry, candidates: readonly string[]): string {
  if (cell.automaticCandidates) {
    return cell.automaticCandidates.find((code) => candidates.includes(code)) ?? ''
  }
  // A missing default normalizes to 1.1 and therefore wins wherever 1.1 is a candidate: 1.1B, 1.1
  // gives 1.1, not 1.1B. Otherwise the first candidate is taken.
  const stated = normalizeModelCode(cell.defaultModel)
  return candidates.includes(stated) ? stated : (candidates[0] ?? '')
}

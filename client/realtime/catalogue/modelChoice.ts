/** Which models serve a mode and its languages, and which one is taken without a user's choice. */
import { BUILT_IN_SPEECH_SHARE_MODELS } from './builtInModels'
import type { CatalogMode, CatalogModeKey, PairTargetEntry, SpeechShareModelEntry } from './catalog'
import { AUTO_LANGUAGE, isTraditionalChineseAlias } from './languageCodes'
import { DEFAULT_MODEL_CODE, normalizeModelCode } from './modelCodes'
import { isModelAvailable, isModelSelectable } from './modelInfo'
import { getRealtimeCatalog } from './snapshot'

/** Stores and stored choices call presentations `speech_share`. */
const catalogKey = (mode: string): CatalogModeKey =>
  mode === 'speech_share' ? 'speechShare' : (mode as CatalogModeKey)

/**
 * Returns a listed mode even when it is disabled, so callers check `enabled` themselves.
 * `Object.hasOwn` keeps a mode name such as `constructor` from finding something inherited from
 * `Object.prototype`.
 */
const getMode = (mode: string): CatalogMode | undefined => {
  const { modes } = getRealtimeCatalog()
  const key = catalogKey(mode)
  return Object.hasOwn(modes, key) ? modes[key] : undefined
}

/** The catalogue's own keys come from outside, and so may the languages that are looked up. */
function own<T>(table: Readonly<Record<string, T>> | undefined, key: string | undefined): T | undefined {
  return table && key !== undefined && Object.hasOwn(table, key) ? table[key] : undefined
}

/**
 * A missing mode, source or target gives undefined at whichever step it is missing, so callers
 * need no checks of their own.
 */
const cellOf = (mode: CatalogMode | undefined, source: string, target: string | undefined) =>
  own(own(mode?.bySource, source)?.targets, target)

/** A mode that the catalogue doesn't list is served by the two-way one. */
export const getListedMode = (mode: string): CatalogMode | undefined =>
  getMode(mode) ?? getRealtimeCatalog().modes.pair

export function getPairTargetEntry(
  source: string,
  target: string | undefined,
  mode: string = 'pair',
): PairTargetEntry | undefined {
  // A listed but disabled `call_link` ends here without a fallback. If it is enabled and lacks
  // this cell, or isn't listed at all, the one-way answer counts, and that one comes from `pair`
  // when `one_way` isn't listed either.
  if (mode === 'call_link') {
    const calls = getMode('call_link')
    if (calls && !calls.enabled) return undefined
    return cellOf(calls, source, target) ?? getPairTargetEntry(source, target, 'one_way')
  }
  // Only an absent mode falls back to `pair`. One that is listed and disabled gives undefined, so
  // switching a mode off can't bring the two-way cells in through the back door.
  const entry = getListedMode(mode)
  return entry?.enabled ? cellOf(entry, source, target) : undefined
}

/**
 * Outside multi-target and presentations only `targets[0]` selects the cell; further targets have
 * no influence there. The order of the result matters, because `getAutomaticModel` may take its
 * first entry.
 */
export function getModelCandidates(mode: string, source: string, targets: readonly string[]): string[] {
  if (mode === 'multi_target' || mode === 'speech_share')
    return getMultiTargetCandidates(mode, source, targets)
  // Without a `one_way` mode, detection of the source relies on the presentation models that allow
  // it, and each must translate into all targets. As soon as the catalogue lists `one_way`, its
  // own cells decide, for the automatic source too.
  if (mode === 'one_way' && source === AUTO_LANGUAGE && !getMode('one_way')) {
    return getSpeechShareModels()
      .filter(
        (model) => model.allowAutoSource && targets.every((target) => model.targetLangs.includes(target)),
      )
      .map((model) => model.publicModelCode)
  }
  // Parsing reduces only the `pair` cells to offered models. Cells of `one_way` and `call_link`
  // still carry whatever the catalogue named, so availability has to be checked here.
  return (getPairTargetEntry(source, targets[0], mode)?.candidates ?? []).filter(isModelAvailable)
}

function getMultiTargetCandidates(
  mode: 'multi_target' | 'speech_share',
  source: string,
  targets: readonly string[],
): string[] {
  // An absent mode and a disabled one differ: the absent one goes on with the presentation models,
  // the disabled one offers nothing. An existing but empty `models` list also offers nothing,
  // since `??` replaces only a missing one.
  const entry = getMode(mode)
  if (entry && !entry.enabled) return []
  const serving = (entry?.models ?? getSpeechShareModels())
    .filter(
      (model) =>
        isModelAvailable(model.publicModelCode) &&
        targets.length <= model.maxTargetLangs &&
        servesTargets(model, mode, source, targets),
    )
    .map((model) => model.publicModelCode)
  const bySource = entry?.bySource
  // For multi-target the language lists of the models are the whole answer. A presentation stops
  // here as well if the catalogue has no cells for it; otherwise the cells narrow the result
  // further.
  if (mode === 'multi_target' || !bySource || Object.keys(bySource).length === 0) return serving
  const perTarget = targets.map((target) => cellOf(entry, source, target)?.candidates ?? [])
  // A model must be in the cell of every target and pass the language check too. With de: 1.1,
  // 1.1B2 and fr: 1.1B2 only 1.1B2 is left. A target without a cell contributes an empty list and
  // so empties the result.
  return inEveryList(perTarget).filter((code) => serving.includes(code))
}

/** In local multi-target translation everyone speaks one of the targets, so each must be a source too. */
function servesTargets(
  model: SpeechShareModelEntry,
  mode: 'multi_target' | 'speech_share',
  source: string,
  targets: readonly string[],
): boolean {
  if (!targets.every((target) => model.targetLangs.includes(target))) return false
  // `source` plays no part in this branch. The model has to detect the speaker's language, because
  // it can be any of the targets.
  if (mode === 'multi_target') {
    return model.allowAutoSource && targets.every((target) => model.sourceLangs.includes(target))
  }
  return source === AUTO_LANGUAGE ? model.allowAutoSource : model.sourceLangs.includes(source)
}

/**
 * Keeps the order of the first list, so the first target's ranking wins. Without any lists the
 * result is empty, not everything.
 */
const inEveryList = ([first = [], ...rest]: readonly (readonly string[])[]): string[] =>
  first.filter((code) => rest.every((list) => list.includes(code)))

/** The service's own choice, or the first candidate where it publishes none. Empty when nothing fits. */
export function getAutomaticModel(mode: string, source: string, targets: readonly string[]): string {
  const candidates = getModelCandidates(mode, source, targets)
  const automatic = getAutomaticList(mode, source, targets)
  // The published list is a ranking, and its first usable entry wins. With candidates 1.1B, 1.1
  // the list 1.1C, 1.1 yields 1.1, while the list 1.1C alone yields an empty string. Only a
  // missing list leads to the first candidate, 1.1B; an empty list counts as published and chooses
  // nothing.
  const chosen = automatic ? automatic.find((code) => candidates.includes(code)) : candidates[0]
  return chosen ?? ''
}

/**
 * Undefined means that no automatic choice was published, an empty array that none fits.
 * `getAutomaticModel` treats the two differently, so they mustn't be merged.
 */
function getAutomaticList(
  mode: string,
  source: string,
  targets: readonly string[],
): readonly string[] | undefined {
  if (mode === 'multi_target') return getMode(mode)?.automaticCandidates
  if (mode !== 'speech_share') return getPairTargetEntry(source, targets[0], mode)?.automaticCandidates
  const lists = targets.map((target) => cellOf(getMode(mode), source, target)?.automaticCandidates)
  // One target with a list is enough to make the lists binding. A target without one then counts
  // as empty: de with 1.1 and fr with no list give an empty array, and no model is chosen
  // automatically.
  return lists.some((list) => list) ? inEveryList(lists.map((list) => list ?? [])) : undefined
}

export function getPairModelCandidates(source: string, target: string): string[] {
  const candidates = getPairTargetEntry(source, target)?.candidates ?? []
  return candidates.map(normalizeModelCode).filter(isModelSelectable)
}

/**
 * Both sides are normalized, so an older identifier such as `1.1a` matches the candidate `1.1`. A
 * code without text is checked as the default model.
 */
export function isModelSupportedForPair(source: string, target: string, code: unknown): boolean {
  return getPairModelCandidates(source, target).includes(normalizeModelCode(code))
}

/**
 * The stated default counts only if it can be selected and the cell offers it; next comes the
 * cell's first selectable candidate.
 */
export function getDefaultModelForPair(source: string, target: string, region: string): string {
  const entry = getPairTargetEntry(source, target)
  const stated = normalizeModelCode(entry?.defaultModel)
  if (isModelSelectable(stated) && entry?.candidates.includes(stated)) return stated
  // The fixed codes at the end aren't checked against the catalogue. They give the caller a code
  // even for a pair that has no cell.
  return getPairModelCandidates(source, target)[0] ?? (region === 'cn' ? '1.0' : DEFAULT_MODEL_CODE)
}

/**
 * Compares exactly, so `model` must already be normalized, as the candidates of the parsed `pair`
 * cells are.
 */
const offers = (cell: PairTargetEntry | undefined, model: string): boolean =>
  cell?.candidates.includes(model) ?? false

/**
 * A source belongs to the result as soon as one of its targets offers the model. A model that
 * can't be selected has no languages, whatever the cells say.
 */
export function getModelSourceLanguages(code: unknown): string[] {
  const model = normalizeModelCode(code)
  if (!isModelSelectable(model)) return []
  return Object.entries(getMode('pair')?.bySource ?? {})
    .filter(([, { targets }]) => Object.values(targets).some((cell) => offers(cell, model)))
    .map(([source]) => source)
}

/**
 * `own` guards the lookup because `source` is the caller's; an unknown one gives an empty list.
 */
export function getModelTargetLanguages(code: unknown, source: string): string[] {
  const model = normalizeModelCode(code)
  if (!isModelSelectable(model)) return []
  return Object.entries(own(getMode('pair')?.bySource, source)?.targets ?? {})
    .filter(([, cell]) => offers(cell, model))
    .map(([target]) => target)
}

/** Every pair that a model serves, by source in catalogue order. */
export function getModelLanguagePairs(code: unknown): string[] {
  // For a model that serves en to de and fr, this gives `en-de` and `en-fr` before the pairs of
  // the next source.
  return getModelSourceLanguages(code).flatMap((source) =>
    getModelTargetLanguages(code, source).map((target) => `${source}-${target}`),
  )
}

/** The first of them, without building the others: a model serves thousands of pairs. */
export function getFirstModelLanguagePair(code: unknown): string | undefined {
  // Listed sources have at least one target that offers the model, so the first source is enough
  // and no second one has to be tried.
  const [source] = getModelSourceLanguages(code)
  const target = source && getModelTargetLanguages(code, source)[0]
  return target ? `${source}-${target}` : undefined
}

/** The models that can serve a presentation, without targets that its speech can't tell apart. */
export function getSpeechShareModels(): SpeechShareModelEntry[] {
  // The built-in models stand in only when the mode isn't listed, and they too must be available
  // in the catalogue. Each entry is copied with its shortened target list, which leaves the shared
  // snapshot unchanged.
  const entry = getMode('speech_share')
  if (entry && !entry.enabled) return []
  return (entry?.models ?? BUILT_IN_SPEECH_SHARE_MODELS)
    .filter((model) => isModelAvailable(model.publicModelCode))
    .map((model) => ({
      ...model,
      targetLangs: model.targetLangs.filter((lang) => lang !== 'yue' && !isTraditionalChineseAlias(lang)),
    }))
}

/**
 * The fixed code applies when no presentation model is offered, so the result is a code but not
 * proof that it can be used.
 */
export function getDefaultSpeechShareModelCode(): string {
  return getSpeechShareModels()[0]?.publicModelCode ?? '1.1B2'
}

/**
 * Always returns an entry: the wanted model, else the first offered one, else the first built-in
 * one, even if that isn't available. Callers who need to know which model they got must read
 * `publicModelCode` from the result.
 */
export function getSpeechShareModel(code: unknown): SpeechShareModelEntry {
  const wanted = normalizeModelCode(code)
  const models = getSpeechShareModels()
  return (
    models.find((model) => normalizeModelCode(model.publicModelCode) === wanted) ??
    models[0] ??
    BUILT_IN_SPEECH_SHARE_MODELS[0]!
  )
}

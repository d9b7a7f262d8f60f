/**
 * Which languages, mode and model the next task gets. A wish comes in with what is chosen now and what was
 * saved, and a whole new selection comes out. Nothing is changed here.
 */
import type { PanelIndex, RealtimeMode } from '@/core/deviceSettings'
import type { MessageKey, MessageValues } from '@/locales'
import { AUTO_LANGUAGE, reverseLangPair } from '../catalogue/languageCodes'
import { isPairBidirectionalForModel } from '../catalogue/languages'
import { getDefaultSpeechShareModelCode, getSpeechShareModel } from '../catalogue/modelChoice'
import { normalizeModelCode } from '../catalogue/modelCodes'
import {
  getModelWsEndpoint,
  getSpeechShareTranslationMode,
  normalizeTranslationMode,
  resolveTranslationMode,
} from '../catalogue/modelInfo'
import {
  getSanitizedLanguagePair,
  getFollowingPair,
  getSafeOneWaySecondaryLanguagePair,
  getCompatibleModelForLanguagePair,
  getPreferredAsrModel,
  getSecondaryLanguagePairForModel,
  isOneDirectionalModel,
  isPairSupported,
  isUsablePair,
  parsePanelPair,
} from './pairs'
import type { ChannelMode, Selection } from './selection'
import type { SavedChoices } from './selectionState'
import {
  fitLanguagesToModel,
  isSpoken,
  maxTargetsOf,
  type SpeechShareLanguages,
  toModelLanguages,
  toModelSource,
  toModelTarget,
} from './speechShareSelection'

/** The two modes that translate into several languages at once. */
export type SpeechShareLikeMode = 'speech_share' | 'multi_target'

/**
 * Written as a type guard so that `mode` is narrowed after the check: `applyLocalModeSelection`
 * can hand it straight to `applySpeechShareLikeSelection`, which accepts nothing but these two
 * modes.
 */
export const hasSeveralTargets = (mode: RealtimeMode): mode is SpeechShareLikeMode =>
  mode === 'speech_share' || mode === 'multi_target'

/**
 * `choose` has one case per kind and no default branch, so a new kind needs its own case there.
 */
export type Wish =
  /** A mode brings back the languages and the model that it had last. */
  | { readonly kind: 'mode'; readonly mode: RealtimeMode }
  | { readonly kind: 'oneWay'; readonly langPair: string }
  | { readonly kind: 'languages'; readonly panel: PanelIndex; readonly langPair: string }
  /** The panels follow the model, except those of a running task. */
  | { readonly kind: 'model'; readonly model: string; readonly keepsPanels: boolean }
  | { readonly kind: 'translationMode'; readonly translationMode: string }
  | { readonly kind: 'channelMode'; readonly channelMode: ChannelMode }
  /** What the catalogue doesn't offer is replaced. */
  | { readonly kind: 'fit' }
  /** The others are for the modes with several targets. */
  | { readonly kind: 'severalTargetsModel'; readonly model: string }
  | { readonly kind: 'source'; readonly language: string }
  | { readonly kind: 'mainTarget'; readonly language: string }
  | { readonly kind: 'targets'; readonly languages: readonly string[]; readonly minimum: number }

export interface Choice {
  /** The very selection that was given when the wish is refused. */
  readonly selection: Selection
  readonly info?: MessageKey
  /**
   * A warning alone doesn't mean a refusal. `refuse` returns the old selection with it, but
   * `followPanel` also warns when it accepts a pair and opens the second panel for it.
   */
  readonly warning?: readonly [key: MessageKey, values?: MessageValues]
}

export function choose(now: Selection, wish: Wish, saved: SavedChoices): Choice {
  switch (wish.kind) {
    case 'mode':
      return { selection: applyLocalModeSelection(now, wish.mode, saved) }
    case 'oneWay':
      return { selection: applyOneWayModeSelection(now, wish.langPair, saved) }
    case 'languages':
      return chooseLanguages(now, wish.panel, wish.langPair, saved)
    case 'model':
      return chooseModel(now, wish.model, wish.keepsPanels, saved)
    case 'translationMode':
      // The mode is normalized but not matched to the model here. That happens in `withModel`, the
      // next time a model is set.
      return { selection: { ...now, translationMode: normalizeTranslationMode(wish.translationMode) } }
    case 'channelMode':
      return { selection: { ...now, channelMode: wish.channelMode } }
    case 'fit':
      return { selection: fitToCatalogue(now, saved) }
    case 'severalTargetsModel':
      // An empty code is replaced by the default before the lookup, so the wish can also mean
      // "whatever is the default".
      return { selection: chooseSeveralTargetsModel(now, wish.model || getDefaultSpeechShareModelCode()) }
    case 'source':
      return chooseSource(now, wish.language)
    case 'mainTarget':
      return chooseMainTarget(now, wish.language)
    case 'targets':
      return chooseTargets(now, wish.languages, wish.minimum)
  }
}

function applyLocalModeSelection(now: Selection, mode: RealtimeMode, saved: SavedChoices): Selection {
  const { pair, oneWay } = saved.config.modeSelections
  // The modes with several targets and the one-way mode are saved in shapes of their own. They
  // leave here, so everything below deals with the two-way mode alone.
  if (hasSeveralTargets(mode)) return applySpeechShareLikeSelection(now, mode, saved)
  if (mode === 'one_way') return applyOneWayModeSelection(now, oneWay.langPair, saved)
  const { panels } = saved.config
  const isSingle = pair.channelMode === 'single'
  // This is still raw: the first pair may be '' when neither saved pair is usable, and the second
  // is tested for emptiness only. `fitPairs` has to run on it before it is a valid selection. An
  // index of -1 goes with two panels, and clearing the active model lets the endpoint follow the
  // model that is picked next.
  const last: Selection = {
    ...now,
    mode,
    langPairs: [
      [pair.channel0LangPair, panels[0].languagePair].find(isUsablePair) ?? '',
      pair.channel1LangPair || panels[1].languagePair,
    ],
    channelMode: isSingle ? 'single' : 'dual',
    singleChannelIndex: isSingle ? (pair.singleChannelIndex === 1 ? 1 : 0) : -1,
    selectedModel: normalizeModelCode(pair.selectedModel),
    activeModelCode: null,
    translationMode: pair.translationMode,
  }
  // The saved model isn't simply kept. It survives if the first pair leads to it or the second
  // panel holds it; otherwise the model preferred for the first pair takes over.
  return fitPairs(last, saved)
}

/**
 * The two-way and one-way modes are fitted from what is chosen now. The modes with several targets
 * start again from their saved languages and model instead.
 */
function fitToCatalogue(now: Selection, saved: SavedChoices): Selection {
  if (now.mode === 'pair') return fitPairs(now, saved)
  return now.mode === 'one_way'
    ? applyOneWayModeSelection(now, now.langPairs[0], saved)
    : applyLocalModeSelection(now, now.mode, saved)
}

/**
 * Sets all fields that depend on the model together, so they can't drift apart. `now.mode` must
 * already be the new mode, because it decides how the translation mode is found. Without a third
 * argument the active model is cleared, and the endpoint then belongs to `selectedModel`; with
 * one, the active model's endpoint wins.
 */
const withModel = (
  now: Selection,
  selectedModel: string,
  activeModelCode: string | null = null,
): Selection => ({
  ...now,
  selectedModel,
  activeModelCode,
  translationMode:
    now.mode === 'pair'
      ? resolveTranslationMode(selectedModel, now.translationMode)
      : getSpeechShareTranslationMode(selectedModel),
  resolvedWsEndpoint: getModelWsEndpoint(activeModelCode ?? selectedModel),
})

const otherThan = (panel: PanelIndex): PanelIndex => (panel === 0 ? 1 : 0)

/**
 * Replaces one panel's pair and leaves the other as it was: panel 1 and 'zh-en' turn ['en-zh',
 * 'ja-en'] into ['en-zh', 'zh-en'].
 */
function withPair(now: Selection, panel: PanelIndex, langPair: string): Selection {
  const [first, second] = now.langPairs
  return { ...now, langPairs: panel === 0 ? [langPair, second] : [first, langPair] }
}

function chooseLanguages(now: Selection, panel: PanelIndex, langPair: string, saved: SavedChoices): Choice {
  // The panel is remembered because `chooseModel` later lets the other panel follow the one whose
  // languages were chosen last.
  const next = withPair({ ...now, chosenPanel: panel }, panel, langPair)
  if (now.mode !== 'one_way') return followPanel(next, panel)
  const other = otherThan(panel)
  // The other panel's old pair is passed along as a candidate, so it can survive if it still fits.
  // The visible pair is never altered by this.
  const hidden = getSafeOneWaySecondaryLanguagePair(langPair, now.langPairs[other], now.selectedModel, saved)
  return { selection: withPair(next, other, hidden) }
}

/** Gives the other panel a pair that goes with this one's and with the model. */
function followPanel(now: Selection, panel: PanelIndex): Choice {
  const pair = now.langPairs[panel]
  const other = otherThan(panel)
  const reversed = { selection: withPair(now, other, reverseLangPair(pair)) }
  if (!isOneDirectionalModel(now.selectedModel)) return reversed
  // There is no following pair only when the catalogue lists none for model 1.0. The other panel
  // then keeps what it has.
  const following = getFollowingPair(pair) ?? now.langPairs[other]
  if (now.channelMode === 'dual') {
    // With two panels the other pair needn't be the reverse. Being served by model 1.0 is enough,
    // so a pair that was picked on purpose isn't overwritten.
    if (following === now.langPairs[other] || isPairSupported(now.langPairs[other], '1.0')) {
      return { selection: now }
    }
    return { selection: withPair(now, other, following), info: 'language.channelsMustUseSameModelTip' }
  }
  // Languages that model 1.0 doesn't know at all bring another model.
  if (!isPairSupported(pair, '1.0') || isPairBidirectionalForModel(pair, '1.0')) return reversed
  // One panel shows both directions, so a pair that it serves one way only needs two panels.
  return {
    selection: withPair({ ...now, channelMode: 'dual', singleChannelIndex: -1 }, other, following),
    warning: ['language.notBidirectionalSwitchToDualChannel'],
  }
}

function chooseModel(now: Selection, model: string, keepsPanels: boolean, saved: SavedChoices): Choice {
  // The new model and its endpoint are set even if the panels stay, as for a running task.
  const next = withModel(now, model)
  // Choosing the same model again must not rearrange the panels, so it refreshes the model's own
  // fields and stops.
  if (model === now.selectedModel || keepsPanels) return { selection: next }
  if (now.mode !== 'one_way') {
    // Model 1.0 may serve the languages that were chosen and not their reverse.
    const isServed = !isOneDirectionalModel(model) || isPairSupported(now.langPairs[now.chosenPanel], '1.0')
    // If model 1.0 doesn't serve the chosen panel's pair, the first panel leads. With panel 1
    // chosen and two panels open, it is then panel 1 whose pair gives way.
    return followPanel(next, isServed ? now.chosenPanel : 0)
  }
  const [first, second] = now.langPairs
  // Not every model detects the language that is spoken, so the catalogue has the last word there.
  if (first.startsWith(`${AUTO_LANGUAGE}-`))
    return { selection: applyOneWayModeSelection(next, first, saved) }
  // The visible pair stays as chosen; only the hidden one is adapted to the new model.
  return { selection: withPair(next, 1, getSafeOneWaySecondaryLanguagePair(first, second, model, saved)) }
}

/**
 * The steps depend on each other: the first pair decides the model, the model decides whether one
 * panel is enough, and both decide the second pair.
 */
function fitPairs(now: Selection, saved: SavedChoices): Selection {
  const { channel0, channel1 } = saved.getDefaultLanguagePairsConfig()
  const [firstNow, secondNow] = now.langPairs
  // The current pair comes first, then the default of the first panel, then the default of the
  // second one turned round, so that it suits the first panel.
  const first = getSanitizedLanguagePair(
    [firstNow, channel0, reverseLangPair(channel1)],
    now.selectedModel,
    saved,
  )
  // Model 1.0 may have been chosen for the second panel's languages, and serve the first panel's as well.
  const isHeldBySecond =
    isOneDirectionalModel(now.selectedModel) &&
    isPairSupported(first, '1.0') &&
    isPairSupported(secondNow, '1.0') &&
    isOneDirectionalModel(getCompatibleModelForLanguagePair(secondNow, saved))
  // All four conditions must hold to keep model 1.0. If the second pair would get another model by
  // itself, the first pair decides as usual.
  const model = isHeldBySecond ? now.selectedModel : getCompatibleModelForLanguagePair(first, saved)
  const needsTwoPanels =
    isOneDirectionalModel(model) && now.channelMode === 'single' && !isPairBidirectionalForModel(first, model)
  // The old channel mode is passed on even when a second panel is about to open. That changes
  // nothing for the pair, because two panels are needed just when the first pair isn't
  // bidirectional, and then the one-panel shortcut to the reverse doesn't apply. When they aren't
  // needed, spreading `false` adds no fields.
  const next: Selection = {
    ...now,
    langPairs: [first, getSecondaryLanguagePairForModel(first, secondNow, model, now.channelMode, saved)],
    ...(needsTwoPanels && { channelMode: 'dual', singleChannelIndex: -1 }),
  }
  // The active model is handed on explicitly. Left out, it would become null and the endpoint
  // would move away from the model in use.
  return withModel(next, model, now.activeModelCode)
}

function applyOneWayModeSelection(now: Selection, wanted: string, saved: SavedChoices): Selection {
  // A wish that can't be parsed, such as '' or 'en-en', turns into a detected source with the best
  // known target.
  const [source, target] = parsePanelPair(wanted) ?? [AUTO_LANGUAGE, getTarget(now, saved)]
  // Put together again from the two parsed parts, so anything after a second hyphen is dropped:
  // 'en-zh-x' gives 'en-zh'.
  const langPair = `${source}-${target}`
  // Without any candidate the default model stands in, as everywhere an empty code is read.
  const model = normalizeModelCode(getPreferredAsrModel('one_way', source, [target], saved))
  // The mode is set before `withModel` runs, which reads it to find the translation mode. The
  // second pair isn't shown, but is kept valid for a return to two ways.
  const next: Selection = {
    ...now,
    mode: 'one_way',
    langPairs: [langPair, getSafeOneWaySecondaryLanguagePair(langPair, now.langPairs[1], model, saved)],
    channelMode: 'single',
    singleChannelIndex: 0,
  }
  return withModel(next, model)
}

/**
 * Takes the part after the hyphen: 'en-zh' gives 'zh'. An empty pair has no such part and is
 * skipped in favour of the default pair, and 'zh' is the last resort.
 */
const getTarget = (now: Selection, saved: SavedChoices): string =>
  [now.langPairs[0], saved.getDefaultLanguagePairsConfig().channel0]
    .map((pair) => pair.split('-')[1])
    .find(Boolean) ?? 'zh'

export const languagesOf = (now: Selection): SpeechShareLanguages => ({
  sourceLang: now.speechShareSourceLang,
  mainTargetLang: now.speechShareMainTargetLang,
  targetLangs: now.speechShareTargetLangs,
})

const withLanguages = (now: Selection, languages: SpeechShareLanguages): Selection => ({
  ...now,
  speechShareSourceLang: languages.sourceLang,
  speechShareMainTargetLang: languages.mainTargetLang,
  speechShareTargetLangs: languages.targetLangs,
})

/**
 * Reads the model from `speechShareModelCode`, so a new code or language must be in the selection
 * before this is called.
 */
const fitLanguages = (now: Selection): Selection =>
  withLanguages(now, fitLanguagesToModel(getSpeechShareModel(now.speechShareModelCode), languagesOf(now)))

/** A mode's languages and model as they were saved, whether they can still be served or not. */
export function bringBack(now: Selection, mode: SpeechShareLikeMode, { config }: SavedChoices): Selection {
  const { speechShare, multiTarget } = config.modeSelections
  // The multi-target mode has no source of its own here: it is set to detection, whatever was
  // chosen before.
  const last = mode === 'speech_share' ? speechShare : { ...multiTarget, sourceLang: AUTO_LANGUAGE }
  // `selectedModel` and the endpoint still belong to the previous mode at this point.
  // `chooseSeveralTargetsModel` brings them in line.
  return withLanguages({ ...now, mode, speechShareModelCode: last.modelCode }, last)
}

function applySpeechShareLikeSelection(
  now: Selection,
  mode: SpeechShareLikeMode,
  saved: SavedChoices,
): Selection {
  const last = bringBack(now, mode, saved)
  // The model is looked up by the saved languages, before they are fitted. The result replaces the
  // saved model code.
  const model = getPreferredAsrModel(mode, last.speechShareSourceLang, last.speechShareTargetLangs, saved)
  return chooseSeveralTargetsModel({ ...last, channelMode: 'single', singleChannelIndex: 0 }, model)
}

function chooseSeveralTargetsModel(now: Selection, code: string): Selection {
  // The entry's public code is stored rather than the code that was passed in.
  const model = getSpeechShareModel(code).publicModelCode
  const next = fitLanguages({ ...now, speechShareModelCode: model })
  // In the other modes the choice is just noted for later, and the model of the current mode
  // stays. Here the model is also made the active one, so the endpoint is taken from it.
  return hasSeveralTargets(now.mode) ? withModel(next, model, model) : next
}

const refuse = (now: Selection, ...warning: NonNullable<Choice['warning']>): Choice => ({
  selection: now,
  warning,
})

function chooseSource(now: Selection, language: string): Choice {
  const source = toModelSource(getSpeechShareModel(now.speechShareModelCode), language)
  if (!source) return refuse(now, 'speechShare.targetRequired')
  // The main target and the target list are fitted again, as they were chosen beside the old
  // source.
  return { selection: fitLanguages({ ...now, speechShareSourceLang: source }) }
}

function chooseMainTarget(now: Selection, language: string): Choice {
  const model = getSpeechShareModel(now.speechShareModelCode)
  const target = toModelTarget(model, language)
  if (!target) return refuse(now, 'speechShare.targetRequired')
  // Compared with the source as the model knows it, not as it is stored, since the target has been
  // converted too.
  if (isSpoken(target, toModelLanguages(model, languagesOf(now)).sourceLang)) {
    return refuse(now, 'speechShare.targetCannotBeSource')
  }
  return { selection: fitLanguages({ ...now, speechShareMainTargetLang: target }) }
}

function chooseTargets(now: Selection, wanted: readonly string[], minimum: number): Choice {
  const model = getSpeechShareModel(now.speechShareModelCode)
  const { sourceLang, mainTargetLang } = toModelLanguages(model, languagesOf(now))
  const usable = wanted
    .map((language) => toModelTarget(model, language))
    .filter((language) => language && !isSpoken(language, sourceLang))
  // Duplicates are removed after the conversion, because two wanted languages may become the same
  // one for the model.
  const chosen = [...new Set(usable)].slice(0, maxTargetsOf(model))
  // The main target can't be deselected. With a limit of 3, main target 'zh' and usable languages
  // en, en, ja, ko, fr, `chosen` is en, ja, ko and `targets` becomes zh, en, ja, ko.
  const targets = chosen.includes(mainTargetLang) ? chosen : [mainTargetLang, ...chosen]
  // The minimum counts the main target as well.
  if (targets.length < minimum) return refuse(now, 'speechShare.multiTargetMinRequired', { min: minimum })
  // Cut a second time because the main target may have made the list one too long. In the example
  // above ko drops out, and zh, en, ja remain.
  return { selection: { ...now, speechShareTargetLangs: targets.slice(0, maxTargetsOf(model)) } }
}

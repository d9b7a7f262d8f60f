/** Which languages a presentation can have with a model, and what follows from each choice among them. */
import type { MessageKey } from '@/locales'
import {
  AUTO_LANGUAGE,
  buildLanguageOptions,
  DEFAULT_MULTI_TARGET_LANGS,
  getDefaultCounterpartLanguage,
  getSpeechShareModel,
  getSpeechShareModelTargetLangs,
  normalizeLangCode,
  SPEECH_SHARE_LANGUAGE_CODES,
} from '@/realtime/catalogue'

/**
 * The rules below build a new object for a change and leave the given one as it was.
 */
export interface PresentationSettings {
  sourceLang: string
  /**
   * Empty when neither the wanted targets, the fallback nor the source's counterpart can be used.
   */
  mainTargetLang: string
  /** With the main target among them. */
  targetLangs: string[]
  modelCode: string
}

/** The changed settings, or the warning that says why they stay. */
export type SettingsChange = PresentationSettings | MessageKey

export const maxTargets = ({ modelCode }: PresentationSettings): number =>
  getSpeechShareModel(modelCode).maxTargetLangs

export function sourceOptions({ modelCode }: PresentationSettings): string[] {
  const { allowAutoSource, sourceLangs } = getSpeechShareModel(modelCode)
  const spoken = buildLanguageOptions(sourceLangs.map(normalizeLangCode)).map(({ value }) => value)
  // Auto is filtered from the rest, so it appears once at most, in front, and not at all where the
  // model doesn't allow it.
  return [...(allowAutoSource ? [AUTO_LANGUAGE] : []), ...spoken.filter((code) => code !== AUTO_LANGUAGE)]
}

/**
 * Listed codes keep the list's order. Others come after them by their first letter alone: one with
 * a lands 97 past the list's length, one with z 122. Equal ranks keep the model's order, since the
 * sort is stable.
 */
function rank(code: string): number {
  const listed: readonly string[] = SPEECH_SHARE_LANGUAGE_CODES
  return listed.includes(code) ? listed.indexOf(code) : listed.length + code.charCodeAt(0)
}

export const targetOptions = ({ modelCode, sourceLang }: PresentationSettings): string[] =>
  getSpeechShareModelTargetLangs(modelCode)
    .filter((code) => code !== sourceLang && code !== AUTO_LANGUAGE)
    .sort((a, b) => rank(a) - rank(b))

/** The main target first. */
export const selectedTargets = ({ mainTargetLang, targetLangs }: PresentationSettings): string[] => [
  ...new Set([mainTargetLang, ...targetLangs].filter(Boolean)),
]

/** Leaves only what the model can do; where no target is left, the fallback's take their place. */
export function normalizeSettings(
  given: PresentationSettings,
  fallback: readonly string[] = DEFAULT_MULTI_TARGET_LANGS,
): PresentationSettings {
  // The source has to be settled before the targets, because it is left out of those on offer.
  const sources = sourceOptions(given)
  const wanted = normalizeLangCode(given.sourceLang)
  const sourceLang = sources.includes(wanted) ? wanted : (sources[0] ?? AUTO_LANGUAGE)
  const offered = targetOptions({ ...given, sourceLang })
  // Codes are normalized before duplicates go, so two spellings count as one. The limit comes last
  // and keeps the earliest.
  const usable = (codes: readonly string[]): string[] =>
    [...new Set(codes.map(normalizeLangCode))]
      .filter((code) => offered.includes(code))
      .slice(0, maxTargets(given))

  const kept = usable(given.targetLangs)
  const others = kept.length > 0 ? kept : usable(fallback)
  // The first usable one wins: the wanted main target, then those kept, then the counterpart.
  const [mainTargetLang = ''] = usable([
    given.mainTargetLang,
    ...others,
    getDefaultCounterpartLanguage(sourceLang),
  ])
  // A main target from outside goes in front and may push out the last: with a limit of 2, fr
  // before en and zh leaves fr and en.
  const targetLangs = others.includes(mainTargetLang) ? others : usable([mainTargetLang, ...others])
  return { modelCode: given.modelCode, sourceLang, mainTargetLang, targetLangs }
}

/**
 * With the empty fallback, a source that was the only target is replaced by its counterpart, not
 * by the default set: choosing en over the target en gives zh.
 */
export const chooseSource = (settings: PresentationSettings, sourceLang: string): SettingsChange =>
  normalizeSettings({ ...settings, sourceLang }, [])

export function toggleTarget(settings: PresentationSettings, code: string): SettingsChange {
  const selected = selectedTargets(settings)
  const others = selected.filter((one) => one !== code)
  // Only the last remaining target is protected. With none selected, the code goes on to be added.
  if (others.length === 0 && selected.length > 0) return 'speechShare.targetRequired'
  // The main target is first in the selection, so it stays unless it is the one removed; then the
  // next takes over.
  if (others.length < selected.length) return { ...settings, mainTargetLang: others[0]!, targetLangs: others }
  if (selected.length >= maxTargets(settings)) return 'speechShare.targetLanguageLimitExceeded'
  // Normalizing drops the new code again if the model doesn't offer it.
  return normalizeSettings({ ...settings, targetLangs: [...settings.targetLangs, code] })
}

/** Makes a target the main one; the main one hands its role to the next. */
export function switchRole(settings: PresentationSettings, code: string): SettingsChange {
  if (code === settings.sourceLang) return 'speechShare.targetCannotBeSource'
  // Undefined when the main target is alone, which ends in the warning. The list itself isn't
  // reordered; selectedTargets puts the new main one in front when read.
  const mainTargetLang = code === settings.mainTargetLang ? selectedTargets(settings)[1] : code
  return mainTargetLang ? { ...settings, mainTargetLang } : 'speechShare.targetRequired'
}

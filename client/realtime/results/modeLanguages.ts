/** How each translation mode reads the languages of a result. */
import { toValue, type MaybeRefOrGetter } from 'vue'
import { AUTO_LANGUAGE, langMatches, parseLangPair } from '../catalogue/languageCodes'
import { languageBase, sentenceLanguage, sourcePart } from './languages'
import type { SegmentationMode, SentenceRecord, SentenceSide } from './records'
import type { ResultSegment } from './resultMessages'

export interface ModeLanguageState {
  readonly speechShareModeEnabled: MaybeRefOrGetter<boolean>
  readonly isLocalMultiTargetMode: MaybeRefOrGetter<boolean>
  readonly transcriptSegmentationMode: MaybeRefOrGetter<SegmentationMode>
  /** Main and audience targets serve local multi-target translation too. */
  readonly normalizedSpeechShareMainTargetLang: MaybeRefOrGetter<string>
  readonly normalizedSpeechShareAudienceTargetLangs: MaybeRefOrGetter<readonly string[]>
  readonly speechShareMainLangPair: MaybeRefOrGetter<string>
  readonly localMultiTargetMainLangPair: MaybeRefOrGetter<string>
}

/** The target of a pair; empty for a malformed one. */
export const targetOfPair = (pair: string): string => parseLangPair(pair)?.[1] ?? ''

export function createModeLanguages(state: ModeLanguageState) {
  const mainTarget = (): string => toValue(state.normalizedSpeechShareMainTargetLang)

  /** The main target, or the first audience language where the main one is being spoken. */
  function targetOpposite(spoken: string): string {
    const main = mainTarget()
    if (!langMatches(main, spoken)) return main
    const others = toValue(state.normalizedSpeechShareAudienceTargetLangs)
    return others.find((target) => !langMatches(target, spoken)) ?? main
  }

  return {
    /** The pair that a recognised segment belongs to. */
    pairOfRecognition(result: ResultSegment): string {
      if (toValue(state.speechShareModeEnabled)) return toValue(state.speechShareMainLangPair)
      if (!toValue(state.isLocalMultiTargetMode)) return result.transType
      // A pair is read at its first hyphen, so only the language itself may stand before it.
      const spoken = languageBase(result.lang || sourcePart(result.transType))
      const target = targetOpposite(spoken)
      return spoken && target
        ? `${spoken}-${target}`
        : result.transType || toValue(state.localMultiTargetMainLangPair)
    },

    /** The pair and target of a translation, or null for a language outside the audience. */
    pairOfTranslation(result: ResultSegment): { transType: string; target: string } | null {
      const target = targetOfPair(result.transType)
      if (!toValue(state.speechShareModeEnabled)) return { transType: result.transType, target }
      const audience = toValue(state.normalizedSpeechShareAudienceTargetLangs)
      if (!audience.some((language) => langMatches(language, target))) return null
      const source = parseLangPair(toValue(state.speechShareMainLangPair))?.[0] ?? AUTO_LANGUAGE
      return { transType: `${source}-${target}`, target }
    },

    /** Whether the record shows its translation into this language. */
    isDisplayTarget(record: SentenceRecord, target: string): boolean {
      const shown = toValue(state.speechShareModeEnabled)
        ? mainTarget()
        : targetOpposite(sentenceLanguage(record))
      return langMatches(target, shown)
    },

    /** A corrected language counts as a switch between pairs, or between languages where both are known. */
    isCorrectionSwitch(record: SentenceRecord, language: string, transType: string): boolean {
      if (toValue(state.transcriptSegmentationMode) === 'pair') return true
      return differ(sentenceLanguage(record), languageBase(language || sourcePart(transType)))
    },

    isNeighbourSwitch(before: SentenceRecord, record: SentenceRecord): boolean {
      if (toValue(state.transcriptSegmentationMode) === 'pair') return before.transType !== record.transType
      return differ(sentenceLanguage(before), sentenceLanguage(record))
    },
  }
}

const differ = (a: string, b: string): boolean => a !== '' && b !== '' && !langMatches(a, b)

/** A translation into the spoken language is never shown. */
export function isSpokenLanguage(record: SentenceRecord, language: string): boolean {
  return langMatches(language, sentenceLanguage(record))
}

export function findTargetForLang(record: SentenceRecord, language: string): SentenceSide | null {
  const targets = record.targets ?? {}
  if (Object.hasOwn(targets, language)) return targets[language]!
  const match = Object.keys(targets).find((key) => langMatches(key, language))
  if (match !== undefined) return targets[match]!
  return record.target && langMatches(record.target.lang, language) ? record.target : null
}

/** Forgets what was translated into the language that turned out to be spoken. */
export function dropSpokenTargets(record: SentenceRecord): void {
  for (const language of Object.keys(record.targets ?? {})) {
    if (isSpokenLanguage(record, language)) delete record.targets![language]
  }
  if (record.target && isSpokenLanguage(record, record.target.lang)) record.target = null
}

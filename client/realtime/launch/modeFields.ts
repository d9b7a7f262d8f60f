/** What each translation mode tells the service about its languages. */
import { AUTO_LANGUAGE } from '../catalogue/languageCodes'
import {
  isSpeechShareReleaseEnabled,
  SPEECH_SHARE_RELEASE_DISABLED_MESSAGE,
} from '../catalogue/releaseSwitch'
import type { SegmentationMode } from '../results/records'

export interface ModeFieldsState {
  readonly speechShareModeEnabled: boolean
  readonly isLocalMultiTargetMode: boolean
  readonly localTranslationMode: SegmentationMode
  readonly sourceLang: string
  readonly mainTargetLang: string
  readonly audienceTargetLangs: readonly string[]
  /** The first panel's pair; empty for none. */
  readonly langPair: string
}

/** Both halves as the panel holds them. The service's codes never carry a hyphen of their own. */
export function splitPanelPair(pair: string): { source: string; target: string } {
  const [source = '', target = ''] = pair.split('-')
  return { source, target }
}

export function requireSpeechShareRelease(): void {
  if (!isSpeechShareReleaseEnabled()) throw new Error(SPEECH_SHARE_RELEASE_DISABLED_MESSAGE)
}

/** Fields of `start` and `resume`. */
export function buildModeStartFields(state: ModeFieldsState): Record<string, unknown> {
  if (state.speechShareModeEnabled) {
    requireSpeechShareRelease()
    return {
      modeCode: 'multi_target',
      speechShareMode: true,
      speechShareSourceLang: state.sourceLang,
      speechShareMainTargetLang: state.mainTargetLang,
      speechShareAudienceTargetLangs: [...state.audienceTargetLangs],
      speechShareTargetLangs: [...state.audienceTargetLangs],
    }
  }
  if (state.isLocalMultiTargetMode) {
    return {
      modeCode: 'multi_target',
      speechShareMode: false,
      sourceLang: AUTO_LANGUAGE,
      mainTargetLang: state.mainTargetLang,
      targetLangs: [...state.audienceTargetLangs],
    }
  }
  const { source, target } = splitPanelPair(state.langPair)
  return {
    modeCode: state.localTranslationMode,
    speechShareMode: false,
    sourceLang: source,
    mainTargetLang: target,
    targetLangs: target ? [target] : [],
  }
}

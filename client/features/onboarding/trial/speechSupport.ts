/** Whether the two languages of the trial can be spoken, and what to tell the user where not. */
import { t } from '@/locales'
import { isTtsAvailableForLanguage, productTtsCatalogStatus } from '@/realtime/speech'
import { type LanguagePair, languageName } from '../content/languages'
import type { PlaybackSupport } from './types'

/**
 * `notReady` is reported as `unavailable`; the other states pass through under their own names.
 */
export function playbackSupportOf(language: string): PlaybackSupport {
  const status = productTtsCatalogStatus.value
  if (status === 'ready') return isTtsAvailableForLanguage(language) ? 'supported' : 'unsupported'
  return status === 'notReady' ? 'unavailable' : status
}

export function describeCapability({ source, target }: LanguagePair): string {
  if (productTtsCatalogStatus.value === 'notReady') return t('ttsConfig.catalogNotReady')
  // One language is enough here, because `unavailable` comes from the state of the catalogue and
  // not from the language.
  if (playbackSupportOf(source) === 'unavailable') return t('onboarding.trialMessages.catalogUnavailable')
  // With one unsupported language `second` stays undefined, whichever of the two it is. While the
  // catalogue loads the list is empty, and so is the message.
  const [silent, second] = [source, target].filter(
    (language) => playbackSupportOf(language) === 'unsupported',
  )
  if (second) return t('onboarding.trialMessages.bothUnsupported')
  return silent ? t('onboarding.trialMessages.languageUnsupported', { language: languageName(silent) }) : ''
}

/*
 * Offers the languages and models for the next call and keeps the preferences consistent when a
 * language is picked. The models depend on the pair of languages, so a pick can leave the chosen
 * voice or model without a match, and it is then emptied. The lists, the resolved model and
 * canStart are computed from the same preferences and follow each change.
 */
import { computed } from 'vue'
import {
  AUTO_LANGUAGE,
  getLanguageDisplayName,
  getRealtimeCatalog,
  getSpeechShareTranslationMode,
} from '@/realtime/catalogue'
import { getCallLinkModels, resolveCallLinkModel } from '../../voices/models'
import { getCallLinkVoices } from '../../voices/voices'
import type { CallLinkPreferences } from '../preferences'

type Side = 'hostLang' | 'guestLang'

/** The languages and the model of the next call, kept fitting to each other. */
export function useCallChoices(preferences: CallLinkPreferences) {
  const models = computed(() => getCallLinkModels(preferences.hostLang, preferences.guestLang))

  /** Picking the other side's language swaps the two. */
  function pickLanguage(side: Side, code: string): void {
    const other: Side = side === 'hostLang' ? 'guestLang' : 'hostLang'
    // Remembered because a pick for the host can change the guest's language too, through the
    // swap.
    const guestLangBefore = preferences.guestLang
    // The other side goes first, while this side still has its old language: with host 'en' and
    // guest 'zh', picking 'en' for the guest gives the host 'zh'. In the reverse order both would
    // end up with 'en'.
    if (preferences[other] === code) preferences[other] = preferences[side]
    preferences[side] = code
    const hasVoice = getCallLinkVoices(preferences.guestLang).some(({ key }) => key === preferences.voiceKey)
    // The voice goes with the guest's language, so it is dropped only when that has changed and
    // the new language doesn't offer it.
    if (preferences.guestLang !== guestLangBefore && !hasVoice) preferences.voiceKey = ''
    // Reading models here already yields those of the new pair, since both languages have been set
    // above.
    if (!models.value.includes(preferences.modelCode)) preferences.modelCode = ''
  }

  return {
    pickLanguage,
    languages: computed(() =>
      (getRealtimeCatalog().languages ?? [])
        .filter(({ code, enabled }) => enabled && code !== AUTO_LANGUAGE)
        .map(({ code, name }) => ({ value: code, label: getLanguageDisplayName(code, name) })),
    ),
    modelOptions: computed(() =>
      models.value.map((id) => ({ id, translationMode: getSpeechShareTranslationMode(id) })),
    ),
    model: computed(
      () => resolveCallLinkModel(preferences.hostLang, preferences.guestLang, preferences.modelCode).model,
    ),
    canStart: computed(() => models.value.length > 0 && preferences.hostLang !== preferences.guestLang),
  }
}

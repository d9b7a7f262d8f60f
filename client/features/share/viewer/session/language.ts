/** The language that a viewer reads, out of those that the share offers. */
import { computed, type Ref, ref, watch } from 'vue'
import type { SpeechSharePublicSession } from '@shared/service/share'
import { AUTO_LANGUAGE, normalizeLangCode } from '@/realtime/catalogue'
import { languagesOfPairs } from '../../api/shareRules'

/** A viewer's pairs name no source: whatever is spoken is shown. */
export const viewerPairOf = (lang: string): string => lang && `${AUTO_LANGUAGE}-${lang}`

export function createViewerLanguage(session: Readonly<Ref<SpeechSharePublicSession | null>>) {
  // Joined into one string so that later steps compare by value: a session object that is replaced
  // with the same pairs, as a new viewer count does, gives an equal string, and neither the lists
  // nor the watcher below run again.
  const pairs = computed(() => session.value?.langPairs.join() ?? '')
  const languages = computed(() => languagesOfPairs(pairs.value.split(',')))
  const availableTargetLangs = computed(() => languages.value.targets)
  const selectedTargetLang = ref('')

  // Sync, so that code reading the selection right after a session change finds it already
  // corrected. With 'de' selected and ['en', 'ja'] offered it becomes 'en'; with nothing offered
  // it becomes empty.
  watch(
    availableTargetLangs,
    (offered) => {
      if (!offered.includes(selectedTargetLang.value)) selectedTargetLang.value = offered[0] ?? ''
    },
    { flush: 'sync' },
  )

  return {
    availableTargetLangs,
    selectedTargetLang,
    viewerSourceLang: computed(() => languages.value.source),
    viewerPair: computed(() => viewerPairOf(selectedTargetLang.value)),
    setSelectedTargetLang(lang: string): void {
      // A code that normalizes to nothing keeps the present choice. Whether the language is
      // offered isn't checked here.
      selectedTargetLang.value = normalizeLangCode(lang) || selectedTargetLang.value
    },
  }
}

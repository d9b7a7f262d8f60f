/** Which of a record's languages are shown, and the paragraphs and lines that this leaves. */
import { computed, type Ref, ref, shallowRef } from 'vue'
import type { TransTaskParagraph } from '@shared/service/records'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import {
  type DisplayParagraph,
  groupMultiTargetParagraphs,
  languagesMatch,
  type RecordTranscript,
  resolveTargetLanguage,
} from './paragraphs'

interface Filtered {
  transcript: Readonly<Ref<RecordTranscript>>
  knownLanguages: Readonly<Ref<readonly string[]>>
}

const refuseLastOne = (): void => void toast.warning(t('speechShare.targetRequired'))

export function useTextFilters({ transcript, knownLanguages }: Filtered) {
  const showOriginal = ref(true)
  // Holds what was switched off, not what is on, so a language that becomes known later is shown
  // without any further step.
  const hidden = shallowRef<readonly string[]>([])
  const selectedLanguages = computed(() => knownLanguages.value.filter((one) => !hidden.value.includes(one)))

  // Original and translations can't all be off: with no language selected, the original stays and
  // a warning is shown.
  function toggleOriginal(): void {
    if (showOriginal.value && selectedLanguages.value.length === 0) return refuseLastOne()
    showOriginal.value = !showOriginal.value
  }

  // With the original off and only 'de' selected, switching 'de' off is refused; with 'de' and
  // 'fr' selected, either may go.
  function toggleLanguage(code: string): void {
    const selected = selectedLanguages.value
    if (!selected.includes(code)) hidden.value = hidden.value.filter((one) => one !== code)
    else if (!showOriginal.value && selected.length <= 1) refuseLastOne()
    else hidden.value = [...hidden.value, code]
  }

  const shouldShowSource = ({ sourceText }: DisplayParagraph): boolean =>
    Boolean(sourceText) && showOriginal.value

  // The paragraph's language may be written differently from the known one, so it is resolved
  // first; `selectedLanguages` holds nothing but known spellings.
  const shouldShowTarget = ({ targetText, targetLang }: DisplayParagraph): boolean =>
    Boolean(targetText) &&
    selectedLanguages.value.includes(resolveTargetLanguage(knownLanguages.value, targetLang) ?? '')

  // In the order of the selected languages. A translation into the language that was spoken is
  // left out, since it would only repeat the source: for an 'en' paragraph the 'en' entry is
  // skipped and the 'de' one stays.
  function getVisibleTargets({ translations, sourceLang }: DisplayParagraph): TransTaskParagraph[] {
    if (!translations) return []
    return selectedLanguages.value.flatMap((language) => {
      const entry = translations.get(language)
      return entry?.targetText && !languagesMatch(language, sourceLang) ? [entry] : []
    })
  }

  // Without separate translations the paragraphs serve as they are, each with its own single
  // target text.
  const allParagraphs = computed((): readonly DisplayParagraph[] =>
    transcript.value.translations.length > 0
      ? groupMultiTargetParagraphs(transcript.value)
      : transcript.value.paragraphs,
  )
  // Drops a paragraph of which nothing would be left to see, so the list has no empty rows. With
  // the original off, one that has only a source text goes.
  const visibleParagraphs = computed(() => {
    const withOriginal = showOriginal.value
    return allParagraphs.value.filter(
      (one) => (withOriginal && one.sourceText) || shouldShowTarget(one) || getVisibleTargets(one).length > 0,
    )
  })

  return {
    showOriginal,
    selectedLanguages,
    visibleParagraphs,
    toggleOriginal,
    toggleLanguage,
    shouldShowSource,
    shouldShowTarget,
    getVisibleTargets,
  }
}

export type TextFilters = ReturnType<typeof useTextFilters>

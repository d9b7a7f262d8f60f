/** The pair that was chosen in the onboarding, kept until the home screen can take it over. */
import * as v from 'valibot'
import { type MaybeRefOrGetter, ref, toValue, watch } from 'vue'
import { readStored, removeLocalText, writeLocalMark } from '@/core/platform'
import { getCurrentRegion } from '@/core/region'
import {
  getDefaultModelForPair,
  getPairModelCandidates,
  getRealtimeCatalog,
  parseLangPair,
} from '@/realtime/catalogue'
import { useTransRecordStore } from '@/realtime/task'
import {
  type ChineseScript,
  getOnboardingLanguages,
  isValidOnboardingPair,
  type LanguagePair,
} from '../content/languages'
import { ONBOARDING_KEY } from '../storageKeys'

const MAX_AGE_MS = 7 * 24 * 60 * 60 * 1000
const STEPS_AFTER_LANGUAGES = new Set(['field', 'generating', 'glossary', 'translation', 'complete'])

const preference = v.pipe(
  v.object({
    source: v.string(),
    target: v.string(),
    chineseScript: v.fallback(v.nullish(v.picklist(['simplified', 'traditional'])), null),
    savedAt: v.number(),
  }),
  v.check(({ source, target, savedAt }) => source !== target && Date.now() - savedAt <= MAX_AGE_MS),
)
export type OnboardingLanguagePreference = v.InferOutput<typeof preference>

export const onboardingLanguagePreferenceRevision = ref(0)

const forget = (): void => removeLocalText(ONBOARDING_KEY.LANGUAGES)

/** The home screen's pair, where the onboarding offers it. Whoever takes the tour again starts from there. */
export function getPairInUse(): Partial<LanguagePair> {
  const [source = '', target = ''] = parseLangPair(useTransRecordStore().actualTransLangList[0]) ?? []
  const offered = getOnboardingLanguages()
  const isOffered = offered.includes(source) && offered.includes(target)
  return isOffered && isValidOnboardingPair(source, target) ? { source, target } : {}
}

export interface LanguageChoice {
  step: MaybeRefOrGetter<string>
  source: MaybeRefOrGetter<string>
  target: MaybeRefOrGetter<string>
  isPreview: () => boolean
  /** The home screen then keeps its languages until others are chosen. */
  isReplay?: boolean | undefined
  chineseScript?: MaybeRefOrGetter<ChineseScript | null | undefined>
}

/** For a flow: once it has passed the choice of languages, every change of them is written. */
export function saveOnboardingLanguagePreference(choice: LanguageChoice): void {
  let isSettled = false
  let isChosen = !choice.isReplay
  const readLanguages = () => ({
    source: toValue(choice.source),
    target: toValue(choice.target),
    chineseScript: toValue(choice.chineseScript) ?? null,
  })
  watch(readLanguages, () => (isChosen = true), { flush: 'sync' })
  watch(
    () => ({ step: toValue(choice.step), ...readLanguages() }),
    ({ step, ...languages }) => {
      if (choice.isPreview()) return
      isSettled ||= STEPS_AFTER_LANGUAGES.has(step)
      if (!isSettled || !isChosen || languages.source === languages.target) return
      writeLocalMark(ONBOARDING_KEY.LANGUAGES, JSON.stringify({ ...languages, savedAt: Date.now() }))
      onboardingLanguagePreferenceRevision.value += 1
    },
    { immediate: true },
  )
}

export interface OnboardingStatus {
  isShown: () => boolean
  isInitialized: () => boolean
  featureEnabled: () => boolean | undefined
}

/** For the home screen: takes the pair over once, as soon as no onboarding and no task is in the way. */
export function applyOnboardingLanguagePreference({
  isShown,
  isInitialized,
  featureEnabled,
}: OnboardingStatus): void {
  const task = useTransRecordStore()
  const isIdle = (): boolean => task.taskStatus === 'idle' && !task.currentTaskId

  function apply(): void {
    if (isShown() || !isInitialized()) return
    if (!featureEnabled()) return forget()
    if (!isIdle()) return
    const stored = readStored(ONBOARDING_KEY.LANGUAGES, preference)
    if (!stored) return forget()
    const { source, target, chineseScript } = stored
    const candidates = getPairModelCandidates(source, target)
    // The catalogue may not be there yet.
    if (candidates.length === 0) return
    const model = candidates.includes(task.selectedModel)
      ? task.selectedModel
      : getDefaultModelForPair(source, target, getCurrentRegion())
    forget()
    task.setLocalTranslationMode('pair')
    if (chineseScript && [source, target].includes('zh')) void task.setChineseScript(chineseScript)
    task.setTransLang(0, `${source}-${target}`)
    task.setSelectedModel(model, { markUserSelection: false })
  }

  watch(
    [
      isShown,
      isInitialized,
      featureEnabled,
      isIdle,
      onboardingLanguagePreferenceRevision,
      getRealtimeCatalog,
    ],
    apply,
    { immediate: true },
  )
}

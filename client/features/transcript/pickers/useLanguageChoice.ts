/**
 * The choice of languages, mode and model behind the picker. Languages and model are worked on as copies
 * and written on confirmation; the mode changes at once.
 */
import { computed, reactive, ref, watch } from 'vue'
import { toast } from '@/kit/toast'
import { getCurrentLocale, type MessageKey, type MessageValues, t } from '@/locales'
import {
  AUTO_LANGUAGE,
  buildSpeechShareTargetList,
  getCatalogLanguages,
  getModelCandidates,
  getRealtimeCatalog,
  getSpeechShareTranslationMode,
  normalizeModelCode,
  normalizeTranslationMode,
  refreshRealtimeCatalog,
} from '@/realtime/catalogue'
import type { SegmentationMode } from '@/realtime/results'
import { useTransRecordStore } from '@/realtime/task'
import {
  getMaxTargetLangs,
  getMultiTargetLanguages,
  getMultiTargetModels,
  getOneWayModels,
  getSourceLanguages,
  getValidTargets,
  hasModel,
  MIN_MULTI_TARGET_LANGS,
  type PairMode,
} from './languageRules'

export interface CommittedChoice {
  /** Source and target joined by a hyphen. */
  readonly pair: string
  readonly model: string
  readonly translationMode: string
}

/** What a two-way choice comes to. The other modes are written to the task by themselves. */
export interface TwoWayChoice extends CommittedChoice {
  readonly isUserModel: boolean
}

export type LanguageChoice = ReturnType<typeof useLanguageChoice>

/**
 * Call it inside a component's setup or an effect scope, since it creates watchers. The getter is
 * read anew on each reset, which copies the committed values into pair and multi. The choose and
 * toggle functions change only those copies, and confirm checks them before anything is applied.
 */
export function useLanguageChoice(committed: () => CommittedChoice) {
  const task = useTransRecordStore()
  const mode = computed(() => task.localTranslationMode)
  // Multilingual mode counts as two-way here, so whatever depends on pairMode must be kept apart
  // from it by looking at mode first.
  const pairMode = computed<PairMode>(() => (mode.value === 'one_way' ? 'one_way' : 'pair'))

  const pair = reactive({ source: 'en', target: 'zh', model: '1.0', translationMode: 'native' })
  const multi = reactive({ languages: [] as string[], model: '', translationMode: 'native' })
  // Guards a model picked by hand from being replaced when the catalogue changes. Set by
  // chooseModel, cleared by a reset or a changed pair.
  const isUserModel = ref(false)

  // Returns false so that a confirming function can warn and refuse in one statement.
  const warn = (key: MessageKey, values?: MessageValues): false => {
    toast.warning(t(key, values))
    return false
  }

  const targets = computed(() => getValidTargets(pairMode.value, pair.source, pair.model, pair.target))
  const oneWayModels = computed(() => getOneWayModels(pair.source, pair.target))
  const multiModels = computed(() => getMultiTargetModels(multi.languages))
  const maximum = computed(() => getMaxTargetLangs(multi.model))

  // A two-way pair keeps its translation mode; in one-way mode it follows from the model.
  function preferModel(): void {
    pair.model = task.getPreferredAsrModel(pairMode.value, pair.source, [pair.target])
    if (pairMode.value === 'one_way') pair.translationMode = getSpeechShareTranslationMode(pair.model)
  }

  /** One-way tasks know their own models: the chosen one if it is among them, else the preferred one. */
  function reconcileOneWayModel(): void {
    // Offered ids are compared with normalised codes, because the chosen code may be written in
    // another form. If neither the chosen nor the preferred model is offered, the model becomes
    // empty.
    const offered = oneWayModels.value
    const find = (code: string) => offered.find(({ id }) => id === normalizeModelCode(code))
    const option = find(pair.model) ?? find(task.getPreferredAsrModel('one_way', pair.source, [pair.target]))
    Object.assign(pair, { model: option?.id ?? '', translationMode: option?.translationMode ?? 'native' })
  }

  // Keeps the current model as long as it serves all the chosen languages. Otherwise the preferred
  // one is taken, but only if it is offered; an empty model makes confirmMulti refuse.
  function ensureMultiModel(): void {
    const offered = multiModels.value
    if (multi.model && offered.some(({ id }) => id === normalizeModelCode(multi.model))) return
    const preferred = task.getPreferredAsrModel('multi_target', AUTO_LANGUAGE, multi.languages)
    multi.model = offered.some(({ id }) => id === preferred) ? preferred : ''
    multi.translationMode = getSpeechShareTranslationMode(multi.model)
  }

  function reset(): void {
    const { pair: langPair, model, translationMode } = committed()
    // The defaults cover only missing parts. Splitting an empty pair gives one empty string, which
    // is why source and target are tested again below: "" ends as en and zh, "auto-zh" as auto and
    // zh.
    const [source = 'en', target = 'zh'] = langPair.split('-')
    // An open source language stands only in one-way mode; elsewhere the catalogue's first
    // language replaces it.
    const needsSource = source === AUTO_LANGUAGE && pairMode.value !== 'one_way'
    Object.assign(pair, {
      source: needsSource ? (getCatalogLanguages('pair')[0] ?? 'en') : source || 'en',
      target: target || 'zh',
      model,
      translationMode: normalizeTranslationMode(translationMode),
    })
    isUserModel.value = false
    if (pairMode.value === 'one_way') reconcileOneWayModel()
    const main = task.normalizedSpeechShareMainTargetLang || 'en'
    // Set before the languages, because maximum is computed from this model and limits the list
    // built below.
    multi.model = task.speechShareModelCode
    multi.translationMode = getSpeechShareTranslationMode(multi.model)
    const listed = getMultiTargetLanguages()
    // A saved language that the list has lost could never be unticked.
    multi.languages = buildSpeechShareTargetList(main, task.speechShareTargetLangs, maximum.value).filter(
      (language) => listed.includes(language),
    )
    // Comes last, since the models on offer depend on the languages just set.
    ensureMultiModel()
  }

  /** A pair changes as a whole, so that the model is chosen once. */
  function changePair(source: string, target: string): void {
    // Compared before the copies are overwritten. Choosing the same pair again thus keeps a model
    // that the user picked.
    const hasChanged = source !== pair.source || target !== pair.target
    Object.assign(pair, { source, target })
    // The targets already reflect the new source here. An empty target, as chooseSource passes it,
    // is replaced by the first valid one, or stays if there is none.
    if (!targets.value.includes(pair.target)) pair.target = targets.value[0] ?? pair.target
    if (!hasChanged) return
    isUserModel.value = false
    preferModel()
    if (pairMode.value === 'one_way') reconcileOneWayModel()
    // This only warns and leaves the pair standing, so the user can go on to change the other
    // side; confirm is what refuses it.
    if (pair.source !== AUTO_LANGUAGE && !hasModel(pairMode.value, pair.source, pair.target)) {
      warn('language.noModelSupportsThisLanguagePair')
    }
  }

  // Removing always works, even below the minimum, which is checked on confirmation. Adding stops
  // at the maximum: with ten allowed, an eleventh is refused and list and model stay as they were.
  function toggleLanguage(language: string): void {
    const { languages } = multi
    if (languages.includes(language)) multi.languages = languages.filter((one) => one !== language)
    else if (languages.length >= maximum.value) {
      warn('speechShare.targetLanguageLimitExceeded', { max: maximum.value })
      return
    } else multi.languages = [...languages, language]
    ensureMultiModel()
  }

  function changeMode(next: SegmentationMode): void {
    if (task.taskStatus !== 'idle') {
      warn('model.cannotSwitchWhileRunning')
      return
    }
    // The store comes first, because reset reads the mode from it. Resetting at once gives the
    // caller fitting copies without waiting for the watcher.
    task.setLocalTranslationMode(next)
    reset()
  }

  function chooseModel(model: string, translationMode?: string): void {
    isUserModel.value = true
    if (mode.value === 'multi_target') {
      Object.assign(multi, { model, translationMode: getSpeechShareTranslationMode(model) })
      return
    }
    // In one-way mode the translation mode listed with the model wins over the one asked for. In
    // two-way mode it is the other way round, and the listed one only fills a gap.
    const known = oneWayModels.value.find(({ id }) => id === model)?.translationMode
    const asked = translationMode === 'post_translate' ? translationMode : 'native'
    pair.model = model
    pair.translationMode =
      pairMode.value === 'one_way' ? (known ?? asked) : normalizeTranslationMode(translationMode ?? known)
  }

  // Both checks come before the first write, so a refused choice leaves the task untouched. The
  // first language becomes the main target, and reset later rebuilds the list from that and the
  // saved targets.
  function confirmMulti(): boolean {
    const { languages, model } = multi
    if (languages.length < MIN_MULTI_TARGET_LANGS) {
      return warn('speechShare.multiTargetMinRequired', { min: MIN_MULTI_TARGET_LANGS })
    }
    if (!model) return warn('language.noModelSupportsThisLanguagePair')
    task.setSpeechShareModelCode(model, 'multi_target', isUserModel.value)
    task.setSpeechShareSourceLang(AUTO_LANGUAGE, 'multi_target')
    task.setSpeechShareMainTargetLang(languages[0]!, 'multi_target')
    task.setSpeechShareTargetLangs(languages, 'multi_target')
    return true
  }

  /** False when the choice can't stand. A two-way choice is handed back for the panel to apply. */
  function confirm(): TwoWayChoice | boolean {
    if (task.taskStatus !== 'idle') return warn('model.cannotSwitchWhileRunning')
    if (mode.value === 'multi_target') return confirmMulti()
    const { source, target, model, translationMode } = pair
    const langPair = `${source}-${target}`
    // Changing the pair, picking a model and resetting can all leave a model that doesn't serve
    // these languages, so the check is made here against the current catalogue.
    const candidates = getModelCandidates(pairMode.value, source, [target])
    if (!candidates.includes(normalizeModelCode(model))) return warn('language.selectValidTarget')
    if (pairMode.value === 'pair') {
      return { pair: langPair, model, translationMode, isUserModel: isUserModel.value }
    }
    const isTaken = task.setOneWayModeSelection({
      langPair,
      selectedModel: model,
      translationMode,
      markUserSelection: isUserModel.value,
    })
    // Asked only once the task has accepted the pair.
    if (isTaken) task.getTtsSound(0).checkLanguageSupport()
    return isTaken
  }

  // Another mode brings languages and a model of its own, which arrive with the next render.
  watch([mode, () => committed().pair], reset)

  // A refresh started by begin may end after the picker has been filled, so an automatic model is
  // chosen again then, while one picked by the user stays.
  watch(getRealtimeCatalog, () => {
    if (isUserModel.value) return
    if (mode.value === 'multi_target') ensureMultiModel()
    else preferModel()
  })

  return {
    mode,
    pair,
    multi,
    targets,
    oneWayModels,
    multiModels,
    maximum,
    sources: computed(() => getSourceLanguages(pairMode.value, getCurrentLocale())),
    multiLanguages: computed(getMultiTargetLanguages),
    /** To be called whenever the picker opens. */
    begin(): void {
      // Not awaited: the picker opens with the catalogue at hand, and the watcher above deals with
      // a newer one.
      void refreshRealtimeCatalog()
      reset()
    },
    changeMode,
    chooseModel,
    toggleLanguage,
    confirm,
    // Choosing the target's language as source empties the target, and changePair then finds
    // another.
    chooseSource(language: string): void {
      const target = language === pair.target ? '' : pair.target
      changePair(language, target)
    },
    // Choosing the source's language as target swaps the two: en-zh becomes zh-en.
    chooseTarget(language: string): void {
      if (language === pair.source) changePair(pair.target, pair.source)
      else changePair(pair.source, language)
    },
  }
}

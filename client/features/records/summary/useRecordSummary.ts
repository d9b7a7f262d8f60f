/** The summary that a record's view shows: its language, and its text as stored or as it is being written. */
import { computed, getCurrentScope, ref, shallowRef } from 'vue'
import { convertSummaryChineseScript } from '@/features/transcript'
import { normalizeNfc } from '@/kit'
import { toast } from '@/kit/toast'
import { SUMMARY_LANGUAGE_CODES } from '@/realtime/catalogue'
import { failureText } from '../detail/failureText'
import type { RecordActions } from '../detail/useRecordActions'
import { type RecordDetail, SPEECH_SHARE_SCENARIO } from '../stores/recordDetail'
import { normalizeSummaryLanguage, startingSummaryLanguage, storeSummaryLanguage } from './summaryLanguages'
import { useAiSummaryTask } from './useAiSummaryTask'
import { useStoredSummary } from './useStoredSummary'

export function useRecordSummary(detail: RecordDetail, actions: RecordActions) {
  // Taken during setup, since after an await there is no current scope to ask for.
  const scope = getCurrentScope()
  const isShared = detail.accessType === 'shared_record'
  const language = ref(startingSummaryLanguage())
  // A shared record offers nothing until loadSummaryLanguages has found which summaries it has.
  const offered = shallowRef(isShared ? [] : SUMMARY_LANGUAGE_CODES)
  const isListing = ref(false)
  const isHostGenerating = ref(false)
  const stored = useStoredSummary(detail, actions)
  const task = useAiSummaryTask()

  const isIdle = computed(() => task.taskStatus.value === 'idle')
  /** A summary goes on being written in its own language when the user chooses another. */
  const isOfTask = computed(() => task.currentLang.value === language.value)
  // Text being written comes before the stored text, but only in the language of the task. In
  // another language the stored summary shows, while the task goes on unseen.
  const streamed = computed(() => (isOfTask.value ? task.aiResult.value : ''))
  const text = computed(() =>
    normalizeNfc(convertSummaryChineseScript(streamed.value || stored.text.value, language.value)),
  )

  // Picks the record's first target language if it has a summary, else the current language, else
  // the first one listed. With wishes 'ja' and 'en' and summaries in 'de' and 'en', that is 'en'.
  // With no summaries the language stays as it is.
  async function loadSummaryLanguages(): Promise<void> {
    isListing.value = true
    try {
      // Codes that normalize to nothing are dropped here. Several may normalize to the same one,
      // hence the Set below.
      const codes = (await actions.listSummaryLanguages(detail))
        .filter(({ supported, hasAiResult }) => supported && hasAiResult)
        .flatMap(({ lang }) => normalizeSummaryLanguage(lang) ?? [])
      const wishes = [normalizeSummaryLanguage(detail.targetLangList[0]), language.value]
      offered.value = [...new Set(codes)]
      language.value = wishes.find((code) => code && codes.includes(code)) ?? codes[0] ?? language.value
    } catch (error) {
      console.warn('[TaskDetailView] failed to load summary languages', error)
    } finally {
      isListing.value = false
    }
  }

  function reload(): Promise<void> {
    // The streamed text hides the stored one, so it has to go before the stored one can show.
    // While a task runs it is kept, or the summary would vanish until the next result.
    if (isIdle.value) task.aiResult.value = ''
    return stored.loadRecordSummary(language.value)
  }

  async function open(): Promise<void> {
    // The list comes first because it may change the language that reload asks for. If it fails, a
    // shared record still offers nothing, and no summary is loaded.
    if (isShared) await loadSummaryLanguages()
    if (detail.capabilities.canViewSummary && offered.value.length > 0) await reload()
  }

  async function chooseLanguage(given: string): Promise<void> {
    const code = normalizeSummaryLanguage(given)
    if (!code) return
    language.value = code
    storeSummaryLanguage(code)
    await reload()
  }

  async function generateForHost(): Promise<void> {
    // Held until the reload has ended, so there is no idle gap before isBeingWritten can take over
    // in isBusy.
    isHostGenerating.value = true
    try {
      await actions.generateSummary(detail, language.value)
      // In the language that is chosen by now.
      await reload()
    } finally {
      isHostGenerating.value = false
    }
  }

  async function startRecordSummary(): Promise<void> {
    try {
      if (detail.scenarioCode === SPEECH_SHARE_SCENARIO) return await generateForHost()
      // The shown text goes along so that it stays in view until the first result arrives.
      task.init(detail.taskId, text.value, language.value)
      await task.startTransTask(language.value)
      task.setOnTaskStopped(reload)
    } catch (error) {
      // Leaving the record closes the socket, which is no failure.
      if (scope?.active) toast.error(failureText(error, 'aiSummary.startTaskFailed'))
    }
  }

  // A streamed text in the shown language is either streaming, while the task runs, or cut off,
  // when it is idle without having finished. isBusy looks at the task whatever language is shown.
  return {
    language,
    offered,
    text,
    isIdle,
    isLoading: computed(() => isListing.value || stored.isLoading.value),
    isBusy: computed(() => !isIdle.value || isHostGenerating.value || stored.isBeingWritten.value),
    isStreaming: computed(() => streamed.value !== '' && !isIdle.value),
    isCutOff: computed(() => streamed.value !== '' && isIdle.value && !task.isFinished.value),
    hasLostLine: computed(() => isOfTask.value && task.hasLostLine.value),
    open,
    chooseLanguage,
    startRecordSummary,
  }
}

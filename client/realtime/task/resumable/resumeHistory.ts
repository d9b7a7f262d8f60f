/** Takes over a presentation that was left open on the service: its languages, its model, its last words. */
import type { Ref } from 'vue'
import { langMatches, parseLangPair } from '../../catalogue/languageCodes'
import { getSpeechShareModel } from '../../catalogue/modelChoice'
import { getModelWsEndpoint, getSpeechShareTranslationMode } from '../../catalogue/modelInfo'
import type { SelectionState } from '../../selection/selectionState'
import { findTargetForLang } from '../../results/modeLanguages'
import type { SentenceRecord } from '../../results/records'
import type { TaskClock } from '../clock'
import type { ResumableTaskInfo, StoredTask } from '../ports'
import type { TaskState } from '../state'
import type { TaskId } from '../types'
import { mergeHistory, restoreRecords } from './storedParagraphs'

/**
 * Rebuilds the client's picture of an open presentation in two steps. The first writes model,
 * languages, task id and elapsed time into the shared selection and task state; the second loads
 * the stored task and turns it into sentence records. The context has to be applied first, because
 * the second step compares its task id with the current one and reads the language pair and mode
 * that the first has set.
 */
export interface ResumeHistoryOptions {
  task: TaskState
  selection: SelectionState
  sentenceList: Ref<SentenceRecord[]>
  activeTransLangList: Readonly<Ref<readonly string[]>>
  speechShareMainLangPair: Readonly<Ref<string>>
  /** Empty for a language that the chosen model doesn't serve. */
  normalizeSource(lang: unknown): string
  normalizeTarget(lang: unknown): string
  getTask(taskId: TaskId): Promise<StoredTask>
  lockWorkspace(): void
  clock: Pick<TaskClock, 'syncElapsedTime' | 'syncElapsedTimeFromMs'>
}

export function createResumableTaskHistory(options: ResumeHistoryOptions) {
  const { task, selection, sentenceList } = options

  /** Of the languages that the task had, those that its model still serves. */
  function languagesOf(info: ResumableTaskInfo) {
    // Entries that don't parse are dropped, so a missing or empty string gives no pairs, and the
    // source is then whatever normalizeSource makes of undefined.
    const pairs = (info.langPairs ?? '').split(',').flatMap((pair) => {
      const parsed = parseLangPair(pair.trim())
      return parsed ? [parsed] : []
    })
    const source = options.normalizeSource(pairs[0]?.[0])
    // With an empty or 'auto' source no language is known to be the spoken one, so no target is
    // taken out for that reason.
    const isSpoken = (lang: string) => source !== '' && source !== 'auto' && langMatches(lang, source)
    const targets = pairs
      .map(([, target]) => options.normalizeTarget(target))
      .filter((target) => target && !isSpoken(target))
    // With source 'en' and targets that normalise to 'de', 'en', '' and 'de', the filter drops
    // 'en' as spoken and '' as not served, and the Set leaves ['de']. A Set keeps the order of
    // first appearance, which matters because the first target becomes the main one.
    return { source, targets: [...new Set(targets)] }
  }

  function applyResumableTaskContext(info: ResumableTaskInfo): void {
    if (!info.speechShareMode) return
    const { publicModelCode: model } = getSpeechShareModel(info.model || selection.speechShareModelCode.value)
    // Set before the languages are worked out, since they are normalised against the chosen model;
    // in the other order the previous model would judge them.
    selection.speechShareModelCode.value = model
    const { source, targets } = languagesOf(info)
    options.lockWorkspace()
    task.currentTaskId.value = info.taskId
    options.clock.syncElapsedTime(info.creditTime)
    selection.speechShareModeEnabled.value = true
    if (source) selection.speechShareSourceLang.value = source
    // When no target is left, the selection keeps the targets it had, just as an empty source
    // leaves the old source in place.
    if (targets[0]) {
      selection.speechShareMainTargetLang.value = targets[0]
      selection.speechShareTargetLangs.value = targets
    }
    selection.selectedModel.value = model
    selection.activeModelCode.value = model
    selection.resolvedWsEndpoint.value = getModelWsEndpoint(model)
    selection.translationMode.value = getSpeechShareTranslationMode(model)
  }

  function showMainTarget(records: readonly SentenceRecord[]): void {
    const main = parseLangPair(options.speechShareMainLangPair.value)?.[1] ?? ''
    // A record without a translation into the main language gets null, so no target in another
    // language stays on show.
    for (const record of records) record.target = findTargetForLang(record, main) ?? null
  }

  /** A transcript that can't be loaded stays empty; the task goes on without it. */
  async function hydrateResumableTaskHistory({ taskId }: ResumableTaskInfo): Promise<void> {
    // Sentences already on the page win: nothing is fetched over them.
    if (sentenceList.value.length > 0) return
    try {
      const stored = await options.getTask(taskId)
      // The task may have ended or given way to another during the request; its sentences must not
      // land in that one's list.
      if (task.currentTaskId.value !== taskId) return
      const isPresentation = selection.speechShareModeEnabled.value
      const history = restoreRecords(stored, {
        taskId,
        fixedPair: isPresentation ? options.speechShareMainLangPair.value : null,
        candidates: options.activeTransLangList.value,
      })
      if (history.length === 0) return
      if (isPresentation) showMainTarget(history)
      // The list is read again here, because sentences may have arrived since the check at the
      // top; merging keeps them.
      sentenceList.value = mergeHistory(sentenceList.value, history)
      // The latest end counts, not the last record's: ends of 4000, 9000 and 7000 give 9000. The
      // return on an empty history matters here too, as Math.max without arguments is -Infinity.
      options.clock.syncElapsedTimeFromMs(Math.max(...history.map((record) => record.endTime)))
    } catch (error) {
      console.warn('[TransRecord] the earlier transcript could not be loaded:', error)
    }
  }

  return { applyResumableTaskContext, hydrateResumableTaskHistory }
}

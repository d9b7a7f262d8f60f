/** Takes over a presentation that was left open on the service: its languages, its model, its last words. */
import type { ResumableTaskInfo } from '@shared/service/realtime'
import { getTask } from '@shared/service/task'
import { callService } from '@/core/http'
import { langMatches, parseLangPair } from '../../catalogue/languageCodes'
import { getSpeechShareModel } from '../../catalogue/modelChoice'
import { getModelWsEndpoint, getSpeechShareTranslationMode } from '../../catalogue/modelInfo'
import { findTargetForLang } from '../../results/modeLanguages'
import type { SentenceRecord } from '../../results/records'
import type { ChineseScript } from '../../selection/chineseScript'
import type { TaskParts } from '../parts'
import type { TaskId } from '../types'
import { mergeHistory, restoreRecords } from './storedParagraphs'

const knownScript = (value: unknown): ChineseScript | null =>
  value === 'simplified' || value === 'traditional' ? value : null

export function createResumableTaskHistory({ session, choice, results }: TaskParts) {
  const { task, clock, workspace } = session
  const { selection } = choice
  const { state } = selection
  const { sentenceList } = results.transcript

  /** Of the languages that the task had, those that its model still serves. */
  function languagesOf(info: ResumableTaskInfo) {
    const pairs = (info.langPairs ?? '').split(',').flatMap((pair) => {
      const parsed = parseLangPair(pair.trim())
      return parsed ? [parsed] : []
    })
    const source = selection.normalizeSpeechShareSourceLangValue(pairs[0]?.[0])
    const isSpoken = (lang: string) => source !== '' && source !== 'auto' && langMatches(lang, source)
    const targets = pairs
      .map(([, target]) => selection.normalizeSpeechShareTargetLang(target))
      .filter((target) => target && !isSpoken(target))
    return { source, targets: [...new Set(targets)] }
  }

  function applyResumableTaskContext(info: ResumableTaskInfo): void {
    const { publicModelCode: model } = getSpeechShareModel(info.model || state.speechShareModelCode.value)
    state.speechShareModelCode.value = model
    const { source, targets } = languagesOf(info)
    workspace.ensureCurrentTaskAccountContextLocked()
    task.currentTaskId.value = info.taskId
    clock.syncElapsedTime(info.creditTime)
    state.speechShareModeEnabled.value = true
    if (source) state.speechShareSourceLang.value = source
    if (targets[0]) {
      state.speechShareMainTargetLang.value = targets[0]
      state.speechShareTargetLangs.value = targets
    }
    state.selectedModel.value = model
    state.activeModelCode.value = model
    state.resolvedWsEndpoint.value = getModelWsEndpoint(model)
    state.translationMode.value = getSpeechShareTranslationMode(model)
    choice.script.override.value = knownScript(info.chineseScript)
  }

  function showMainTarget(records: readonly SentenceRecord[]): void {
    const main = parseLangPair(selection.speechShareMainLangPair.value)?.[1] ?? ''
    for (const record of records) record.target = findTargetForLang(record, main) ?? null
  }

  /** A transcript that can't be loaded stays empty; the task goes on without it. */
  async function hydrateResumableTaskHistory(taskId: TaskId): Promise<void> {
    if (sentenceList.value.length > 0) return
    try {
      const stored = await callService(getTask, { path: { id: taskId } })
      if (task.currentTaskId.value !== taskId) return
      const isPresentation = state.speechShareModeEnabled.value
      const history = restoreRecords(stored, {
        taskId,
        fixedPair: isPresentation ? selection.speechShareMainLangPair.value : null,
        candidates: selection.activeTransLangList.value,
      })
      if (history.length === 0) return
      if (isPresentation) showMainTarget(history)
      sentenceList.value = mergeHistory(sentenceList.value, history)
      clock.syncElapsedTimeFromMs(Math.max(...history.map((record) => record.endTime)))
    } catch (error) {
      console.warn('[TransRecord] the earlier transcript could not be loaded:', error)
    }
  }

  return { applyResumableTaskContext, hydrateResumableTaskHistory }
}

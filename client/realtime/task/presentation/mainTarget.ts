/**
 * The presenter changes the main language of a running presentation. The service decides; for the next
 * task the user's own choice holds again.
 */
import { ref } from 'vue'
import { fieldsOf, textOf } from '@shared/util/record'
import type { SpeechShareSelection } from '@/core/deviceSettings'
import { t } from '@/locales'
import { langMatches } from '../../catalogue/languageCodes'
import type { PanelSelection } from '../../selection/panelSelection'
import type { Timers } from '@shared/util/timers'
import type { TaskState } from '../status'

const RESPONSE_TIMEOUT_MS = 8000

export interface MainTargetOptions {
  task: TaskState
  timers: Timers
  selection: Pick<
    PanelSelection,
    | 'speechShareModeEnabled'
    | 'speechShareSourceLang'
    | 'speechShareMainTargetLang'
    | 'speechShareTargetLangs'
    | 'normalizedSpeechShareMainTargetLang'
    | 'normalizedSpeechShareAudienceTargetLangs'
    | 'normalizeSpeechShareTargetLang'
    | 'normalizeSpeechShareSelectionsForModel'
  >
  isConnected(): boolean
  /** Hands the wish to the service; rejects or answers false when it didn't leave. */
  send(data: { targetLang: string }): boolean | Promise<void>
  pauseSpeech(): void
  projectTranscript(): void
  syncSpeech(): void
  /** The user's own choice, to which the next task returns. */
  savedSelection(): SpeechShareSelection
  showError(message: string): void
}

export function createMainTarget(options: MainTargetOptions) {
  const { task, selection } = options
  const speechShareMainTargetUpdating = ref(false)
  let cancelTimer: (() => void) | null = null
  let isChangedForTask = false

  function settle(): void {
    speechShareMainTargetUpdating.value = false
    cancelTimer?.()
    cancelTimer = null
  }

  function fail(message = t('utils.request.operationFailed')): void {
    settle()
    options.showError(message)
  }

  function mayRequest(): boolean {
    const status = task.taskStatus.value
    return (
      selection.speechShareModeEnabled.value &&
      task.currentTaskId.value !== null &&
      !speechShareMainTargetUpdating.value &&
      (status === 'running' || status === 'paused')
    )
  }

  function apply(main: string, targets: string[]): void {
    options.pauseSpeech()
    selection.speechShareMainTargetLang.value = main
    selection.speechShareTargetLangs.value = targets
    isChangedForTask = true
    options.projectTranscript()
  }

  function requestSpeechShareMainTargetLang(lang: string): boolean {
    if (!mayRequest()) return false
    const wanted = selection.normalizeSpeechShareTargetLang(lang)
    const audience = selection.normalizedSpeechShareAudienceTargetLangs.value
    const targetLang = audience.find((offered) => langMatches(offered, wanted))
    if (!targetLang || targetLang === selection.normalizedSpeechShareMainTargetLang.value) return false
    if (!options.isConnected()) {
      // A paused task tells the service its languages when it resumes.
      apply(targetLang, [targetLang, ...audience.filter((other) => other !== targetLang)])
      return true
    }
    speechShareMainTargetUpdating.value = true
    const sent = options.send({ targetLang })
    if (sent === false) {
      fail()
      return false
    }
    cancelTimer = options.timers.after(RESPONSE_TIMEOUT_MS, () => fail())
    if (sent !== true) {
      sent.catch((error: unknown) => {
        console.warn('[TransRecord] the main language could not be requested:', error)
        if (speechShareMainTargetUpdating.value) fail()
      })
    }
    return true
  }

  function handleSpeechShareMainTargetResponse(data: unknown): void {
    settle()
    const { success, mainTargetLang, targetLangs, message } = fieldsOf(data)
    if (success !== true || !textOf(mainTargetLang) || !Array.isArray(targetLangs))
      return fail(textOf(message))
    const main = selection.normalizeSpeechShareTargetLang(mainTargetLang)
    const targets = targetLangs.map(selection.normalizeSpeechShareTargetLang).filter(Boolean)
    if (!main || targets.length === 0) return fail()
    apply(main, targets)
    options.syncSpeech()
  }

  /** The task is over. */
  function reset(): void {
    settle()
    if (!isChangedForTask) return
    isChangedForTask = false
    const saved = options.savedSelection()
    selection.speechShareSourceLang.value = saved.sourceLang
    selection.speechShareMainTargetLang.value = saved.mainTargetLang
    selection.speechShareTargetLangs.value = [...saved.targetLangs]
    selection.normalizeSpeechShareSelectionsForModel(saved.modelCode)
  }

  return {
    speechShareMainTargetUpdating,
    requestSpeechShareMainTargetLang,
    handleSpeechShareMainTargetResponse,
    reset,
  }
}

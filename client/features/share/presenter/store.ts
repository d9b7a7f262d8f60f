/** The presenter's side of a presentation: its share, its dialog and its settings. */
import { defineStore } from 'pinia'
import { computed, nextTick, ref, watch } from 'vue'
import type { SpeechShareSession } from '@shared/service/share'
import { buildSpeechShareViewerUrl } from '@/core/region'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { isSpeechShareReleaseEnabled } from '@/realtime/catalogue'
import { type TaskStatus, useTransRecordStore } from '@/realtime/task'
import { createHostSession } from './hostSession'
import { settingsOfPairs } from './sessionLanguages'

const MODE = 'speech_share'
/**
 * A task in one of these states can have a share. In any other, none is created, and a vanished
 * one ends nothing.
 */
const SHARED_STATUSES: readonly TaskStatus[] = ['running', 'resuming', 'paused', 'pausing']

/** Tells the user when it isn't. */
function isReleased(): boolean {
  if (!isSpeechShareReleaseEnabled()) toast.warning(t('speechShare.releaseDisabled'))
  return isSpeechShareReleaseEnabled()
}

/**
 * Ties the share to the life of the task. A running presentation without a share gets one through
 * `createWhenDue`, a pause makes the store look at the share again, and an idle task lets go of
 * it. In the other direction, a share that has vanished ends the task through `onVanished`.
 */
export const useSpeechShareHostStore = defineStore('speechShareHost', () => {
  const task = useTransRecordStore()
  const dialogVisible = ref(false)
  const startFlowDialog = ref(false)
  // `create` and `forget` are kept out of `share`, which is returned as a whole: callers get them
  // only through `ensureSession`, `openDialog` and `reset`, with their checks.
  const { create, forget, ...share } = createHostSession({
    currentTaskId: () => task.currentTaskId,
    onRead: adoptLanguages,
    isEnding: () => task.isEndUnsent,
    onVanished() {
      // The news may come when the task is already idle; then there is nothing left to end.
      if (!SHARED_STATUSES.includes(task.taskStatus)) return
      task.applySpeechShareSuspendTimeoutEnd()
      closeDialog()
    },
  })
  const { session, loading } = share

  const hasSession = computed(() => session.value !== null)
  // A closed share is still held, so `hasSession` stays true and no new one becomes due, but it is
  // no longer live.
  const isSpeechLive = computed(
    () => hasSession.value && session.value?.status !== 'closed' && task.taskStatus !== 'idle',
  )
  const canCreateShare = computed(
    () =>
      isSpeechShareReleaseEnabled() &&
      task.currentTaskId !== null &&
      SHARED_STATUSES.includes(task.taskStatus),
  )

  function closeDialog(): void {
    dialogVisible.value = false
    startFlowDialog.value = false
  }

  // Nobody waits for this: a failure is only logged.
  function refresh(): void {
    share
      .fetchCurrentSession()
      .catch((error: unknown) => console.warn('[SpeechShareHost] the share could not be refreshed:', error))
  }

  function showDialog(isStartFlow: boolean): void {
    if (!isReleased()) return
    startFlowDialog.value = isStartFlow
    dialogVisible.value = true
    // Only the dialog of an existing share asks for its state. If the share turns out to be gone,
    // `onVanished` closes the dialog again.
    if (!isStartFlow) refresh()
  }

  /** The model comes first: its limit cuts the list of targets. */
  function configureSpeechShareMode(source: string, main: string, targets: string[], model?: string): void {
    if (!isReleased()) return
    // Without a model, as when `settingsOfPairs` finds none that serves, the chosen one stays.
    if (model) task.setSpeechShareModelCode(model, MODE)
    task.setSpeechShareSourceLang(source, MODE)
    task.setSpeechShareMainTargetLang(main, MODE)
    task.setSpeechShareTargetLangs(targets, MODE)
    task.setSpeechShareModeEnabled(true)
  }

  function adoptLanguages({ status, langPairs }: SpeechShareSession): void {
    // Runs on what the host session reads, so a task that isn't idle must keep its languages.
    if (status === 'closed' || langPairs.length === 0 || task.taskStatus !== 'idle') return
    const { source, targets, model } = settingsOfPairs(langPairs, task.speechShareModelCode)
    // The first target becomes the main one: `zh-en` and `zh-ja` give the source `zh`, the main
    // target `en` and the targets `en` and `ja`. Pairs without a usable target only switch the
    // mode on.
    if (targets[0]) configureSpeechShareMode(source, targets[0], targets, model)
    else task.setSpeechShareModeEnabled(true)
  }

  // Null comes with a toast when the release is off or the task isn't under way. Errors of
  // `create` reach the caller, unlike in `createWhenDue`.
  async function ensureSession(): Promise<SpeechShareSession | null> {
    if (!isReleased()) return null
    if (canCreateShare.value) return create()
    toast.warning(t('speechShare.shareOnlyAfterTaskStarted'))
    return null
  }

  // Narrower than `canCreateShare`: a paused presentation gets its share by itself only when it
  // runs again.
  const isShareDue = computed(
    () =>
      task.speechShareModeEnabled &&
      task.taskStatus === 'running' &&
      canCreateShare.value &&
      !hasSession.value,
  )
  // Stays true a tick longer than `loading`, which is what stops a refused share from being asked
  // for again.
  let isCreating = false
  /** Counts what happens to the task, also while its share is being made. */
  let changes = 0
  // Makes one request at a time; calls that come meanwhile return at once and leave only their
  // trace in `changes`. If that was 2 at the start, and a pause and a resume made it 4, the
  // function runs again after the answer. With an unchanged count, a refusal stands until the
  // presenter opens the dialog.
  async function createWhenDue(): Promise<void> {
    if (!isShareDue.value || loading.value || isCreating) return
    isCreating = true
    const before = changes
    try {
      if (await create()) dialogVisible.value = true
    } catch (error) {
      console.warn('[SpeechShareHost] the share could not be created:', error)
    }
    // The end of `loading` has to pass its watcher first, or a refused share would be asked for without end.
    await nextTick()
    isCreating = false
    if (changes !== before) await createWhenDue()
  }

  watch(
    [() => task.taskStatus, () => task.currentTaskId, () => task.speechShareModeEnabled],
    () => {
      changes += 1
      void createWhenDue()
    },
    { immediate: true },
  )
  // Catches a share that fell due while another request was loading, as the watcher above was
  // turned away then.
  watch(loading, createWhenDue)
  // Changed viewer numbers count too, so the task is told again even when the value is the same.
  watch(
    [
      () => session.value?.status,
      () => session.value?.viewerCount,
      () => session.value?.viewerPeak,
      () => task.taskStatus,
    ],
    () => task.setServerTtsOwnerActive(task.speechShareModeEnabled && isSpeechLive.value),
    { immediate: true },
  )
  watch(
    () => task.taskStatus,
    (status) => {
      // Without a share nothing is closed here, so the start flow dialog can stay open when the
      // task goes idle.
      if (!hasSession.value) return
      if (status === 'paused') refresh()
      if (status !== 'idle') return
      forget()
      closeDialog()
    },
  )

  return {
    ...share,
    dialogVisible,
    startFlowDialog,
    hasSession,
    isSpeechLive,
    canCreateShare,
    /** The service refused the share of the running presentation. */
    isShareMissing: computed(() => isShareDue.value && !loading.value),
    shareUrl: computed(() => buildSpeechShareViewerUrl(session.value?.shareCode ?? '')),
    canEditSpeechMode: computed(
      () => isSpeechShareReleaseEnabled() && task.taskStatus === 'idle' && !hasSession.value,
    ),
    speechShareModeEnabled: computed(() => task.speechShareModeEnabled),
    speechShareSourceLang: computed(() => task.normalizedSpeechShareSourceLang),
    speechShareMainTargetLang: computed(() => task.normalizedSpeechShareMainTargetLang),
    speechShareTargetLangs: computed(() => task.normalizedSpeechShareAudienceTargetLangs),
    speechShareModelCode: computed(() => task.speechShareModelCode),

    ensureSession,
    refresh,
    /** Without a share it asks for one again, and opens when that has come. */
    openDialog: (): void => (isShareDue.value ? void createWhenDue() : showDialog(false)),
    openStartFlowDialog: (): void => showDialog(true),
    clearStartFlowDialog: (): void => void (startFlowDialog.value = false),
    configureSpeechShareMode,
    setSpeechShareModeEnabled: (isOn: boolean): void => task.setSpeechShareModeEnabled(isOn),
    setSpeechShareSourceLang: (lang: string): void => task.setSpeechShareSourceLang(lang, MODE),
    setSpeechShareMainTargetLang: (lang: string): void => task.setSpeechShareMainTargetLang(lang, MODE),
    setSpeechShareTargetLangs: (langs: string[]): void => task.setSpeechShareTargetLangs(langs, MODE),
    setSpeechShareModelCode: (code: string): void => task.setSpeechShareModelCode(code, MODE),
    reset(): void {
      forget()
      closeDialog()
      // `createWhenDue` turns back while this is true, so a request left open must not keep it
      // raised.
      loading.value = false
    },
  }
})

/** Switching, making and deleting the cloned voice. Lives beside the popover, so that its dialogs outlast it. */
import { inject, type InjectionKey, onScopeDispose, provide, ref, type Ref, watch } from 'vue'
import { t } from '@/locales'
import { useTransRecordStore } from '@/realtime/task'
import { showPlainToast } from '../controls/plainToast'
import { type CloneTarget, readCloneConfig } from './cloneTargets'

export interface CloneControlsOptions {
  target: Readonly<Ref<CloneTarget>>
  /** A press on the entry although no language can be cloned. */
  onUnsupported(): void
}

export type CloneControls = ReturnType<typeof createCloneControls>

const CLONE_CONTROLS: InjectionKey<CloneControls> = Symbol('cloneControls')

export function createCloneControls({ target, onUnsupported }: CloneControlsOptions) {
  const task = useTransRecordStore()
  const isRecordingOpen = ref(false)
  const isResetOpen = ref(false)
  const isResetting = ref(false)

  // Only a successful switch to on starts speech. A failed one shows a toast whose text depends on
  // the direction, and a successful switch to off does nothing more.
  function switchClone(isOn: boolean): void {
    if (target.value.setEnabled(isOn) === 'action_failed') {
      showPlainToast(t(isOn ? 'voiceClone.enableFailedToast' : 'voiceClone.disableFailedToast'))
    } else if (isOn) target.value.startSpeaking()
  }

  function pressEntry(): void {
    // Presses are dropped while an earlier clone action still waits for its answer.
    if (task.isVoiceCloneActionAwaitingResponse) return
    // Being on is tested first, so the clone can be switched off even when the current language no
    // longer supports it. Only then does it matter whether a clone exists; without one, the
    // recording dialog opens.
    if (target.value.isOn()) switchClone(false)
    else if (!target.value.isSupported()) onUnsupported()
    else if (readCloneConfig().hasClone) switchClone(true)
    else isRecordingOpen.value = true
  }

  async function refreshStatus(): Promise<void> {
    try {
      await task.refreshVoiceCloneStatus()
    } catch (error) {
      console.warn(`${target.value.logTag} voice clone status not refreshed:`, error)
    }
  }

  // A failed refresh is only logged by refreshStatus, so the new clone is switched on in either
  // case.
  async function useNewClone(): Promise<void> {
    await refreshStatus()
    switchClone(true)
  }

  async function confirmReset(): Promise<void> {
    isResetting.value = true
    const result = await task.resetVoiceClone()
    isResetting.value = false
    // After a failure the dialog stays open, so the person can try again from there.
    if (result === 'action_failed') showPlainToast(t(target.value.texts.resetFailed))
    else isResetOpen.value = false
  }

  /** The loudspeaker must not end up in the sample. */
  let bringSpeechBack: (() => void) | undefined
  // Forgetting the callback makes this harmless to repeat: closing the dialog and then disposing
  // the scope brings speech back once.
  function endSilence(): void {
    bringSpeechBack?.()
    bringSpeechBack = undefined
  }
  // Speech is silenced only if the task is running when the dialog opens; otherwise there is
  // nothing to undo on closing.
  watch(isRecordingOpen, (isOpen) => {
    if (!isOpen) endSilence()
    else if (task.getTaskStatus === 'running') bringSpeechBack = target.value.silence()
  })
  // Covers a scope that ends while the dialog is still open, when the watcher no longer sees it
  // close.
  onScopeDispose(endSilence)

  return {
    target,
    isRecordingOpen,
    isResetOpen,
    isResetting,
    pressEntry,
    pressReset: (): void => void (isResetOpen.value = target.value.canReset()),
    refreshStatus,
    useNewClone,
    confirmReset,
  }
}

export function provideCloneControls(options: CloneControlsOptions): CloneControls {
  const controls = createCloneControls(options)
  provide(CLONE_CONTROLS, controls)
  return controls
}

/**
 * Finds what an ancestor component provided. The component that calls provideCloneControls must
 * use the returned value instead, since inject does not look at its own provisions.
 */
export function useCloneControls(): CloneControls {
  const controls = inject(CLONE_CONTROLS)
  if (!controls) throw new Error('Used outside the speech settings')
  return controls
}

/*
 * Gathers both sides' voices into one computed object for the settings, and carries the cloned
 * voice through its making, switching and deletion. The refs for the two dialogs are shared with
 * the caller, who shows them and calls back when a clone is made or its deletion confirmed. While
 * the recording dialog is open, the call is muted.
 */
import { computed, ref } from 'vue'
import { awaitDeferredSetup } from '@/core/deferredSetup'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { useTransRecordStore } from '@/realtime/task'
import { logFailure } from '../../api/failures'
import { muteWhileCloning } from '../../voices/muteWhileCloning'
import { type CallVoiceSettings, describeVoiceSide } from '../../voices/voices'
import type { CallLinkHostStore } from '../store'

/** The host's choice of voices, with the two dialogs that make and delete their cloned one. */
export function useHostVoiceSettings(host: CallLinkHostStore) {
  const task = useTransRecordStore()
  const { preferences } = host
  const showCloneFlow = ref(false)
  const showCloneReset = ref(false)
  const isResetting = ref(false)

  muteWhileCloning(host.runtime, showCloneFlow)

  function toggleClone(): void {
    if (!host.voiceCloneState.hasClone) return void (showCloneFlow.value = true)
    host.setMyCloneEnabled(!preferences.voiceCloneEnabled)
    // Read after the change, so the toast tells what took effect and not what was asked for.
    toast.success(t(host.myCloneActive ? 'callLink.cloneEnabledToast' : 'callLink.cloneDisabledToast'))
  }

  async function onCloneMade(): Promise<void> {
    // A failed refresh is only logged; the clone is still switched on, but success is told only if
    // it became active.
    await task
      .refreshVoiceCloneStatus()
      .catch((error: unknown) => logFailure('The new voice is unknown', error))
    host.setMyCloneEnabled(true)
    if (host.myCloneActive) toast.success(t('callLink.cloneEnabledToast'))
  }

  // Failures come back as false, so that resetClone goes on to clear its busy flag.
  async function deleteClone(): Promise<boolean> {
    try {
      await awaitDeferredSetup()
      return (await task.resetVoiceClone({ showError: false })) === 'action_success'
    } catch (error) {
      logFailure('The cloned voice was not deleted', error)
      return false
    }
  }

  async function resetClone(): Promise<void> {
    if (!showCloneReset.value || isResetting.value) return
    isResetting.value = true
    // The guest goes back to a stock voice before the clone disappears.
    if (host.isInCall && preferences.voiceCloneEnabled) host.setMyCloneEnabled(false)
    // On failure the dialog stays open for another try.
    if (await deleteClone()) preferences.voiceCloneEnabled = showCloneReset.value = false
    else toast.error({ message: t('voiceClone.resetFailedToast'), grouping: true })
    isResetting.value = false
  }

  const voiceSettings = computed<CallVoiceSettings>(() => {
    // The languages cross over: with hostLang 'zh' and guestLang 'en', the host's voice is
    // described for 'en', the guest's for 'zh'. A session's languages take precedence over the
    // stored ones.
    const { hostLang, guestLang } = host.session ?? preferences
    return {
      me: {
        ...describeVoiceSide(guestLang, preferences.voiceKey),
        cloneAvailable: host.myCloneSupported,
        cloneActive: host.myCloneActive,
      },
      peer: describeVoiceSide(hostLang, preferences.peerVoiceKey),
      select: (side, key) => (side === 'me' ? host.setMyVoice(key) : host.setPeerVoice(key)),
      toggleClone,
      resetClone: host.voiceCloneState.hasClone ? () => (showCloneReset.value = true) : undefined,
    }
  })

  return { voiceSettings, showCloneFlow, showCloneReset, isResetting, onCloneMade, resetClone }
}

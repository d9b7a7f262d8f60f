import { defineStore, storeToRefs } from 'pinia'
import { computed, type ComputedRef, type Ref, shallowRef, watch } from 'vue'
import { useAudioStreamStore } from '@/audio'
import { useAuthStore } from '@/core/account'
import type { AuthCredentials } from '@/core/credentials'
import { onEndsKeptElsewhere } from '@/core/ending'
import { readLocalText, readTabText, removeTabText, writeTabMark } from '@/core/platform'
import { retryLoading } from '@/core/retryLoading'
import { withAllTexts } from '@/locales'
import type { CallLinkHostStore } from '../host/store'
import { UNSENT_ENDS_KEY, usePhoneModeSwitch } from './remembered'

/** Who was in call mode when their session expired. They come back to it: their call may still be open. */
const LEFT_BY_KEY = 'rovuze_call_mode_left_by'

interface PhoneMode {
  enabled: Ref<boolean>
  /** Null until call mode has been on and its code has arrived. No call is busy before that. */
  host: ComputedRef<CallLinkHostStore | null>
  isBusy: ComputedRef<boolean>
  /** True, and the user is told why, while a call forbids leaving the account. */
  blockIfCallBusy(): boolean
  /** Resolves when the live task's microphone has been let go. */
  waitForIdleMicrophone(): Promise<void>
  /** Tells the service of calls that somebody has ended who is signing out. */
  sendEndsOf(owner: AuthCredentials): Promise<void>
}

/** All of call mode that the first screen carries: the switch, and the way to the host's store. */
export const usePhoneModeStore = defineStore('phoneMode', (): PhoneMode => {
  const auth = useAuthStore()
  const { enabled } = storeToRefs(usePhoneModeSwitch())
  const host = shallowRef<CallLinkHostStore | null>(null)
  let idleMicrophone = Promise.resolve()

  async function loadHost(): Promise<CallLinkHostStore> {
    const loaded = await retryLoading('call mode', () => withAllTexts(() => import('../host/store')))
    return (host.value = loaded.useCallLinkHostStore())
  }

  function apply(isOn: boolean): void {
    // After a sign-out the microphone stays closed. It opens again for whoever signs in next.
    if (isOn || auth.isAuthenticated)
      idleMicrophone = useAudioStreamStore().setIdleMicrophoneRecoveryBlocked(isOn, 'phone')
    if (isOn) void loadHost()
  }

  watch(enabled, apply, { flush: 'sync' })
  watch(
    () => auth.isAuthenticated,
    (isSignedIn) => {
      if (!isSignedIn && enabled.value) {
        writeTabMark(LEFT_BY_KEY, auth.ownerKey ?? '')
        enabled.value = false
      } else if (isSignedIn) {
        const leftBy = readTabText(LEFT_BY_KEY)
        removeTabText(LEFT_BY_KEY)
        if (leftBy && leftBy === auth.ownerKey) enabled.value = true
        else if (!enabled.value) apply(false)
      }
    },
    { immediate: true, flush: 'sync' },
  )
  const hasUnsentEnds = (): boolean => readLocalText(UNSENT_ENDS_KEY) !== null
  /** The host's store does, whatever mode the client is in. */
  function sendUnsentEnds(): void {
    if (host.value === null && hasUnsentEnds()) void loadHost()
  }
  onEndsKeptElsewhere(UNSENT_ENDS_KEY, sendUnsentEnds)
  if (enabled.value) apply(true)
  else sendUnsentEnds()

  return {
    enabled,
    host: computed(() => host.value),
    isBusy: computed(() => host.value?.isBusy === true),
    blockIfCallBusy: () => host.value?.blockIfCallBusy() === true,
    waitForIdleMicrophone: () => idleMicrophone,
    async sendEndsOf(owner) {
      if (hasUnsentEnds()) await (await loadHost()).sendEndsOf(owner)
    },
  }
})

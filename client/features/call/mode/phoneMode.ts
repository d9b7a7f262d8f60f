import { defineStore } from 'pinia'
import { computed, type ComputedRef, type Ref, ref, shallowRef, watch } from 'vue'
import { useAudioStreamStore } from '@/audio'
import { useAuthStore } from '@/core/account'
import { readLocalText, writeLocalMark } from '@/core/platform'
import { retryLoading } from '@/core/retryLoading'
import { withAllTexts } from '@/locales'
import type { CallLinkHostStore } from '../host/store'

const STORAGE_KEY = 'rovuze_phone_mode_enabled'
export const UNSENT_ENDS_KEY = 'rovuze_unsent_call_ends'

interface PhoneMode {
  enabled: Ref<boolean>
  /** Null until call mode has been on and its code has arrived. No call is busy before that. */
  host: ComputedRef<CallLinkHostStore | null>
  isBusy: ComputedRef<boolean>
  /** True, and the user is told why, while a call forbids leaving the account. */
  blockIfCallBusy(): boolean
  /** Resolves when the live task's microphone has been let go. */
  waitForIdleMicrophone(): Promise<void>
}

/** All of call mode that the first screen carries: the switch, and the way to the host's store. */
export const usePhoneModeStore = defineStore('phoneMode', (): PhoneMode => {
  const auth = useAuthStore()
  const enabled = ref(readLocalText(STORAGE_KEY) === 'true')
  const host = shallowRef<CallLinkHostStore | null>(null)
  let idleMicrophone = Promise.resolve()

  async function loadHost(): Promise<void> {
    const loaded = await retryLoading('call mode', () => withAllTexts(() => import('../host/store')))
    host.value = loaded.useCallLinkHostStore()
  }

  function apply(isOn: boolean): void {
    writeLocalMark(STORAGE_KEY, String(isOn))
    idleMicrophone = useAudioStreamStore().setIdleMicrophoneRecoveryBlocked(
      isOn,
      'phone',
      auth.isAuthenticated,
    )
    if (isOn) void loadHost()
  }

  watch(enabled, apply, { flush: 'sync' })
  watch(
    () => auth.isAuthenticated,
    (isSignedIn) => (enabled.value &&= isSignedIn),
    { immediate: true, flush: 'sync' },
  )
  if (enabled.value) apply(true)
  // The host's store sends them, whatever mode the client opens in.
  else if (readLocalText(UNSENT_ENDS_KEY) !== null) void loadHost()

  return {
    enabled,
    host: computed(() => host.value),
    isBusy: computed(() => host.value?.isBusy === true),
    blockIfCallBusy: () => host.value?.blockIfCallBusy() === true,
    waitForIdleMicrophone: () => idleMicrophone,
  }
})

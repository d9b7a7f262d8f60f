/** Switches that the service grants the signed-in account. */
import { defineStore } from 'pinia'
import { computed, ref, watch } from 'vue'
import { type ClientFeatureFlags, getFeatureFlags } from '@shared/service/product'
import { useAuthStore } from '../account/authStore'
import { useUserConfigStore } from '../deviceSettings/userConfigStore'
import { callService } from '../http/callService'
import { windowsVirtualMicPort } from './ports'

export type { ClientFeatureFlags }

/**
 * For a fresh request the current time goes into the query, so that its URL does not match an
 * answer cached earlier.
 */
export const clientFeatureFlagsApi = {
  /** `fresh` asks past every cache. */
  getFlags: ({ fresh = false }: { fresh?: boolean } = {}) =>
    callService(getFeatureFlags, { query: fresh ? { _: Date.now() } : undefined }, { showError: false }),
}

const LOAD_DELAY_MS = 100

export const useClientFeatureFlagsStore = defineStore('clientFeatureFlags', () => {
  const auth = useAuthStore()
  const speakerDiarizationAvailable = ref(false)
  const windowsVirtualMicAvailable = ref(false)
  const flagsLoaded = ref(false)
  const isSpeakerDiarizationAvailable = computed(() => speakerDiarizationAvailable.value)

  /** Raised by every reset: answers of an earlier sign-in are nobody's any more. */
  let epoch = 0
  // Requests are numbered as they start, and `lastApplied` is the number whose virtual microphone
  // value stands. If 2 is applied first, 1 is too old when it arrives.
  let lastRequest = 0
  let lastApplied = 0

  /** Runs `done` with the answer, or with null after a failure, unless a reset came in between. */
  async function load(
    fresh: boolean,
    done: (flags: ClientFeatureFlags | null, sequence: number) => void,
  ): Promise<void> {
    if (!auth.isAuthenticated) return
    // Epoch and number are both taken before the await: the one reveals a reset during the wait,
    // the other gives the order of asking, not of answering.
    const loadEpoch = epoch
    const sequence = (lastRequest += 1)
    let flags: ClientFeatureFlags | null = null
    try {
      flags = await clientFeatureFlagsApi.getFlags({ fresh })
    } catch (error) {
      if (loadEpoch === epoch) console.warn('[ClientFeatureFlags] The flags were not loaded:', error)
    }
    if (loadEpoch === epoch) done(flags, sequence)
  }

  function applyDiarization(flags: ClientFeatureFlags | null): void {
    // Null, a missing field and any value other than `true` all give false.
    speakerDiarizationAvailable.value = flags?.speakerDiarizationAvailable === true
  }

  function applyWindowsSwitch(flags: ClientFeatureFlags, sequence: number): void {
    if (sequence < lastApplied) return
    lastApplied = sequence
    windowsVirtualMicAvailable.value = flags.windowsVirtualMicAvailable === true
  }

  // A failure passes null: diarization goes off, the virtual microphone switch keeps its value,
  // and the flags still count as loaded.
  const initClientFeatureFlags = (): Promise<void> =>
    load(false, (flags, sequence) => {
      applyDiarization(flags)
      if (flags) applyWindowsSwitch(flags, sequence)
      flagsLoaded.value = true
    })

  // A failure leaves all values as they were, `flagsLoaded` included, so a running account keeps
  // what it had.
  const refreshClientFeatureFlagsForTask = (): Promise<void> =>
    load(true, (flags, sequence) => {
      if (!flags) return
      applyDiarization(flags)
      applyWindowsSwitch(flags, sequence)
      flagsLoaded.value = true
    })

  const refreshWindowsVirtualMicSwitch = (): Promise<void> =>
    load(true, (flags, sequence) => {
      if (flags) applyWindowsSwitch(flags, sequence)
    })

  function resetClientFeatureFlags(): void {
    epoch += 1
    // Keeps the mark level with the requests already numbered; the next one is higher and will be
    // applied.
    lastApplied = lastRequest
    speakerDiarizationAvailable.value = false
    windowsVirtualMicAvailable.value = false
    flagsLoaded.value = false
  }

  // On the immediate run there is no old value, so nothing is reset, but an account already signed
  // in gets its load. When one account replaces another, both branches run, the reset first.
  watch(
    [() => auth.isAuthenticated, () => auth.identityKey],
    ([isSignedIn], [wasSignedIn]) => {
      if (wasSignedIn) resetClientFeatureFlags()
      // A sign-out within the delay needs no cancelling, because `load` looks at the sign-in again
      // before it asks.
      if (isSignedIn) setTimeout(initClientFeatureFlags, LOAD_DELAY_MS)
    },
    { immediate: true },
  )

  // Runs on changes only: a refresh that confirms the value leaves the relay alone, while a reset
  // that turns the flag off stops it.
  watch(windowsVirtualMicAvailable, (available) => {
    if (available) {
      const config = useUserConfigStore()
      // Hands over a function, not a value, so that the audio source can be read as it is at the
      // time of the call.
      void windowsVirtualMicPort.ensureWindowsSystemVirtualMicRelay(() => config.config.audioSource)
    } else {
      void windowsVirtualMicPort.stopWindowsSystemVirtualMicRelayForRemoteDisable()
    }
  })

  return {
    speakerDiarizationAvailable,
    isSpeakerDiarizationAvailable,
    windowsVirtualMicAvailable,
    flagsLoaded,
    initClientFeatureFlags,
    refreshClientFeatureFlagsForTask,
    refreshWindowsVirtualMicSwitch,
    resetClientFeatureFlags,
  }
})

/** Switches that the service grants the signed-in account. */
import { defineStore } from 'pinia'
import { computed, ref, watch } from 'vue'
import { useAuthStore } from '@/core/account'
import { useUserConfigStore } from '@/core/config'
import { request } from '@/core/http'
import { windowsVirtualMicPort } from './ports'

export interface ClientFeatureFlags {
  speakerDiarizationAvailable?: boolean
  windowsVirtualMicAvailable?: boolean
}

export const clientFeatureFlagsApi = {
  /** `fresh` asks past every cache. */
  getFlags: ({ fresh = false }: { fresh?: boolean } = {}): Promise<ClientFeatureFlags | null> =>
    request.get('/client_feature_flags', {
      showError: false,
      ...(fresh ? { params: { _: Date.now() } } : {}),
    }),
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
  let lastRequest = 0
  let lastApplied = 0

  /** Runs `done` with the answer, or with null after a failure, unless a reset came in between. */
  async function load(
    fresh: boolean,
    done: (flags: ClientFeatureFlags | null, sequence: number) => void,
  ): Promise<void> {
    if (!auth.isAuthenticated) return
    const loadEpoch = epoch
    const sequence = (lastRequest += 1)
    let flags: ClientFeatureFlags | null = null
    try {
      flags = (await clientFeatureFlagsApi.getFlags({ fresh })) ?? {}
    } catch (error) {
      if (loadEpoch === epoch) console.warn('[ClientFeatureFlags] The flags were not loaded:', error)
    }
    if (loadEpoch === epoch) done(flags, sequence)
  }

  function applyDiarization(flags: ClientFeatureFlags | null): void {
    speakerDiarizationAvailable.value = flags?.speakerDiarizationAvailable === true
  }

  function applyWindowsSwitch(flags: ClientFeatureFlags, sequence: number): void {
    if (sequence < lastApplied) return
    lastApplied = sequence
    windowsVirtualMicAvailable.value = flags.windowsVirtualMicAvailable === true
  }

  const initClientFeatureFlags = (): Promise<void> =>
    load(false, (flags, sequence) => {
      applyDiarization(flags)
      if (flags) applyWindowsSwitch(flags, sequence)
      flagsLoaded.value = true
    })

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
    lastApplied = lastRequest
    speakerDiarizationAvailable.value = false
    windowsVirtualMicAvailable.value = false
    flagsLoaded.value = false
  }

  watch(
    () => auth.isAuthenticated,
    (signedIn, before) => {
      if (signedIn) setTimeout(initClientFeatureFlags, LOAD_DELAY_MS)
      else if (before) resetClientFeatureFlags()
    },
    { immediate: true },
  )

  watch(windowsVirtualMicAvailable, (available) => {
    if (available) {
      const config = useUserConfigStore()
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

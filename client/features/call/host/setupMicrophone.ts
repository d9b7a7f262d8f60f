/** The microphone that the next call will use, and what its preview shows. */
import { computed, ref, watch } from 'vue'
import type { SetupMicrophones } from '@/audio/dialog'
import { useUserConfigStore } from '@/core/deviceSettings'
import { useCallLinkAudioDevices } from '../controls/audioDevices'
import type { CallLinkRuntime } from '../runtime/runtime'

export function createSetupMicrophone(runtime: CallLinkRuntime, isPhoneModeOn: () => boolean) {
  const userConfig = useUserConfigStore()
  const { devices, speakers, loadDevices } = useCallLinkAudioDevices(() => runtime)
  const chosen = ref<string | null>(null)
  /** The one that is really metered; empty for the default one. */
  const setupPreviewDeviceId = ref<string | null>(null)
  const setupPreviewRetry = ref(0)
  const setupInputLevel = ref(0)

  const current = (): string => chosen.value ?? userConfig.getCachedMicrophoneDeviceId() ?? ''
  const setupMicrophoneId = computed({
    get: current,
    set(deviceId: string) {
      // The preview has fallen back to another device, and the user asks for theirs again.
      const isSubstituted = setupPreviewDeviceId.value !== null && setupPreviewDeviceId.value !== deviceId
      if (isSubstituted && deviceId === current()) setupPreviewRetry.value += 1
      chosen.value = deviceId
    },
  })
  watch(isPhoneModeOn, (isOn) => isOn || (chosen.value = null), { flush: 'sync' })

  return {
    setupMicrophoneId,
    setupMicrophoneChosen: computed(() => chosen.value !== null),
    setupPreviewDeviceId,
    setupPreviewRetry,
    setupInputLevel,
    setupMicrophones: computed<SetupMicrophones>(() => ({
      selected: setupPreviewDeviceId.value ?? current(),
      devices: devices.value,
      speakers: speakers.value,
      // Read by the meter alone, so that nothing else is drawn ten times a second.
      get level() {
        return setupInputLevel.value
      },
    })),
    loadSetupDevices: loadDevices,
  }
}

/** What the user has chosen for the virtual microphone, and is remembered. */
import { computed, type ComputedRef } from 'vue'
import type { useUserConfigStore, VirtualMicMode } from '@/core/deviceSettings'
import { virtualMicSpeechPort } from '../ports'

export type VirtualMicConfig = Pick<
  ReturnType<typeof useUserConfigStore>,
  | 'config'
  | 'getVirtualMicEnabled'
  | 'getVirtualMicMode'
  | 'setVirtualMicEnabled'
  | 'setVirtualMicMode'
  | 'saveVirtualMicOutputDeviceId'
  | 'setVirtualMicKeepLocalPlayback'
  | 'setPlaybackDelayForVirtualMic'
>

export interface VirtualMicChoice {
  readonly isEnabled: ComputedRef<boolean>
  isFor(mode: VirtualMicMode): boolean
  store(mode: VirtualMicMode, enabled: boolean): void
  switchOff(): void
  /** Older versions played into an output device of the user's choice. */
  forgetOutputDevice(): void
}

export function createChoice(userConfig: VirtualMicConfig): VirtualMicChoice {
  const isEnabled = computed(() => userConfig.getVirtualMicEnabled())

  function forgetOutputDevice(): void {
    if (userConfig.config.audioSource.virtualMicOutputDeviceId) userConfig.saveVirtualMicOutputDeviceId(null)
  }

  return {
    isEnabled,
    isFor: (mode) => userConfig.getVirtualMicMode() === mode,
    store(mode, enabled) {
      userConfig.setVirtualMicMode(mode)
      forgetOutputDevice()
      userConfig.setVirtualMicEnabled(enabled)
      if (!enabled) return
      // Whoever listens in the meeting should not wait.
      userConfig.setPlaybackDelayForVirtualMic()
      virtualMicSpeechPort.playAtOnce()
    },
    switchOff: () => userConfig.setVirtualMicEnabled(false),
    forgetOutputDevice,
  }
}

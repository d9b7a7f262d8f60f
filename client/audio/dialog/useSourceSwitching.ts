/** What all changes of the sources have in common: one at a time, and on an iPhone with the live task's help. */
import { computed, ref } from 'vue'
import { iosBroadcastDeferredHandoff } from '../phone/broadcastState'
import { useAudioStreamStore } from '../store'
import { useUserConfigStore } from '@/core/deviceSettings'
import { isDesktop, isDesktopBrowser, isIosApp } from '@/core/platform'
import { sourceDialogTaskPort } from './ports'

export function useSourceSwitching() {
  const audio = useAudioStreamStore()
  const userConfig = useUserConfigStore()
  const isTaskSwitching = ref(false)

  const isBusy = computed(
    () =>
      audio.getAudioState.isSwitchingAudioSource ||
      (isTaskSwitching.value && !iosBroadcastDeferredHandoff.value) ||
      (isIosApp() && sourceDialogTaskPort.isActing()),
  )

  return {
    isBusy,
    isIosTaskLive: (): boolean => isIosApp() && sourceDialogTaskPort.isLive(),
    async switchTaskSource(target: 'internal' | 'microphone', deviceId?: string | null): Promise<void> {
      isTaskSwitching.value = true
      try {
        await sourceDialogTaskPort.switchIosTranslationAudioSource(target, deviceId)
      } finally {
        isTaskSwitching.value = false
      }
    },
    /** Phones decide anew at each start. */
    rememberMicrophone(enabled: boolean): void {
      if (isDesktop() || isDesktopBrowser()) userConfig.setPreferredMicrophoneEnabled(enabled)
    },
  }
}

export type SourceSwitching = ReturnType<typeof useSourceSwitching>

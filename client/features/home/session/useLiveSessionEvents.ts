/*
 * Turns events and state of audio capture into what the user sees: a dialog with advice when
 * system audio stays silent, and toasts about a changed device or a recovering microphone. Window
 * events supply the first two, the audio store the last. Everything is tied to the effect scope of
 * the caller and ends with it.
 */
import { onScopeDispose, watch } from 'vue'
import { usePersistentToast } from '@/kit'
import { toast } from '@/kit/toast'
import {
  AUDIO_DEVICE_SWITCHED_EVENT,
  type AudioDeviceSwitched,
  SYSTEM_AUDIO_DETECTION_EVENT,
  type SystemAudioDetectionResult,
  useAudioStreamStore,
} from '@/audio'
import { useUiStore } from '@/core/ui'
import { t } from '@/locales'
import { useTransRecordStore } from '@/realtime/task'

/** What audio capture tells the whole window. */
interface AudioWindowEvents {
  [SYSTEM_AUDIO_DETECTION_EVENT]: SystemAudioDetectionResult
  [AUDIO_DEVICE_SWITCHED_EVENT]: AudioDeviceSwitched
}

const RECOVERY_TOAST = 'microphone-recovering'

function listenToWindow<Name extends keyof AudioWindowEvents>(
  name: Name,
  handle: (detail: AudioWindowEvents[Name]) => void,
): void {
  // The cast checks nothing at run time, so the sender's detail has to match the interface above.
  // The same function is kept for removal, since another one would leave the listener in place.
  const onEvent = (event: Event): void => handle((event as CustomEvent<AudioWindowEvents[Name]>).detail)
  window.addEventListener(name, onEvent)
  onScopeDispose(() => window.removeEventListener(name, onEvent))
}

/** Tells the user what happens to the sound sources of a live task. */
export function useLiveSessionEvents(): void {
  const task = useTransRecordStore()
  const audio = useAudioStreamStore()
  const ui = useUiStore()
  const recovery = usePersistentToast()

  listenToWindow(SYSTEM_AUDIO_DETECTION_EVENT, (result) => {
    // A result can arrive when the task is paused or system audio is off, and silence means
    // nothing then.
    const isCapturing = task.taskStatus === 'running' && audio.getAudioState.systemEnabled
    if (!isCapturing || result.hasAudio || !result.suggestion) return
    ui.systemAudioSuggestionContent = result.suggestion
    ui.showMacSystemAudioPermissionSettingsAction = result.showMacSystemAudioPermissionSettingsAction
    ui.showSystemAudioSuggestionModal = true
  })

  listenToWindow(AUDIO_DEVICE_SWITCHED_EVENT, ({ deviceName, automatic }) => {
    if (automatic) toast.success(t('audio.switchedToDevice', { device: deviceName }))
  })

  watch(
    () => audio.isMicrophoneRecovering,
    (isRecovering) => {
      if (isRecovering) recovery.show(RECOVERY_TOAST, t('audio.interruptionRecovering'))
      else recovery.close(RECOVERY_TOAST)
    },
    { immediate: true },
  )
  // The toast stays until it is closed, so leaving in the middle of a recovery has to close it
  // here, as the watcher has stopped by then.
  onScopeDispose(() => recovery.close(RECOVERY_TOAST))
}

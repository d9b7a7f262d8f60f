import { onScopeDispose, watch } from 'vue'
import { toast, usePersistentToast } from '@/kit'
import {
  AUDIO_CONFLICT_EVENT,
  AUDIO_DEVICE_SWITCHED_EVENT,
  type AudioConflict,
  type AudioConflictReason,
  type AudioDeviceSwitched,
  SYSTEM_AUDIO_DETECTION_EVENT,
  type SystemAudioDetectionResult,
  useAudioStreamStore,
} from '@/audio'
import { useUiStore } from '@/core/ui'
import { t } from '@/locales'
import { useEventBus } from '@/core/events'
import { useTransRecordStore } from '@/realtime/task'

/** What audio capture tells the whole window. */
interface AudioWindowEvents {
  [AUDIO_CONFLICT_EVENT]: AudioConflict
  [SYSTEM_AUDIO_DETECTION_EVENT]: SystemAudioDetectionResult
  [AUDIO_DEVICE_SWITCHED_EVENT]: AudioDeviceSwitched
}

/** The one reason that counts even while the service prepares a cloned voice. */
const LASTING_INTERRUPTION: AudioConflictReason = 'audio_input_interrupted_timeout'
const RECOVERY_TOAST = 'microphone-recovering'

function listenToWindow<Name extends keyof AudioWindowEvents>(
  name: Name,
  handle: (detail: AudioWindowEvents[Name]) => void,
): void {
  const onEvent = (event: Event): void => handle((event as CustomEvent<AudioWindowEvents[Name]>).detail)
  window.addEventListener(name, onEvent)
  onScopeDispose(() => window.removeEventListener(name, onEvent))
}

/** Answers what happens to a live task from outside: its connection, its devices, other applications. */
export function useLiveSessionEvents(): void {
  const task = useTransRecordStore()
  const audio = useAudioStreamStore()
  const ui = useUiStore()
  const recovery = usePersistentToast()

  // A lost connection is only replaced because somebody reports it here.
  useEventBus().listen('websocket:close', ({ event, role, authRecovery }) => {
    if (role === 'core-trans') task.checkAutoPauseOnWebsocketClose(event, authRecovery)
  })

  listenToWindow(AUDIO_CONFLICT_EVENT, async ({ reason }) => {
    if (task.isVoiceCloneActionAwaitingResponse && reason !== LASTING_INTERRUPTION) return
    if (task.taskStatus !== 'running') return
    try {
      await task.pauseTransTask({
        reason: 'audio_conflict_other_audio_app',
        properties: { audio_conflict_reason: reason },
      })
      ui.showAudioConflictModal = true
    } catch (error) {
      console.error('[HomePage] the task did not pause after an audio conflict:', error)
    }
  })

  listenToWindow(SYSTEM_AUDIO_DETECTION_EVENT, (result) => {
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
  )
  onScopeDispose(() => recovery.close(RECOVERY_TOAST))
}

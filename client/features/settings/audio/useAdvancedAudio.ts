/** The two ways of capturing sound that only the desktop shell has. */
import { useAudioStreamStore } from '@/audio'
import { useUserConfigStore } from '@/core/deviceSettings'
import { toast } from '@/kit/toast'
import { t } from '@/locales'

/**
 * Both setters store the setting first and reopen the capture afterwards, so that it starts with
 * the new value. They reopen it only if a running source is affected, since that interrupts the
 * sound.
 */
export function useAdvancedAudio() {
  const config = useUserConfigStore()
  const audio = useAudioStreamStore()

  // A failure ends here with a warning. The setting is already stored by then, so the caller goes
  // on to its toast.
  async function reopenCapture(): Promise<void> {
    try {
      await audio.forceReinitializeAudioStream()
    } catch (error) {
      console.warn('[AdvancedAudioSettingsDialog] The capture was not opened again:', error)
    }
  }

  async function setVoiceProcessing(isOn: boolean): Promise<void> {
    config.setNativeMacVoiceMicEnabled(isOn)
    const { microphoneEnabled, systemEnabled } = audio.getAudioSourceState
    // Beside the computer's sound the web microphone is used either way.
    if (microphoneEnabled && !systemEnabled) await reopenCapture()
    toast.success(
      t(
        isOn
          ? 'profile.nativeMacVoiceProcessingEnabledToast'
          : 'profile.nativeMacVoiceProcessingDisabledToast',
      ),
    )
  }

  async function setExcludeSelf(isOn: boolean): Promise<void> {
    config.setWindowsSystemAudioExcludeSelfEnabled(isOn)
    // The microphone doesn't matter here: with only the microphone on, the capture runs on
    // undisturbed, and with the computer's sound on it is reopened either way.
    if (audio.getAudioSourceState.systemEnabled) await reopenCapture()
    toast.success(
      t(
        isOn
          ? 'profile.windowsSystemAudioExcludeSelfEnabledToast'
          : 'profile.windowsSystemAudioExcludeSelfDisabledToast',
      ),
    )
  }

  return {
    hasVoiceProcessing: config.getNativeMacVoiceMicEnabled,
    setVoiceProcessing,
    excludesSelf: config.getWindowsSystemAudioExcludeSelfEnabled,
    setExcludeSelf,
  }
}

/** Which microphones, speakers and virtual devices the user prefers. */
import type { Ref } from 'vue'
import { reportAudioDiagnostic } from '../diagnostics/audio/audioDiagnostics'
import { hashDiagnosticValue } from '../diagnostics/values'
import { repairAudioSource, resolveWindowsExcludeSelfPreference, windowsExcludeSelf } from './allowedValues'
import type { AudioSourceConfig, UserConfig, VirtualMicMode } from './types'

/**
 * Holds no copy of the settings: each getter and setter goes through the ref, so a configuration
 * that is replaced as a whole is picked up.
 */
export function createAudioSource(config: Ref<UserConfig>) {
  // The record may be missing or incomplete, which is why the getters bring their own fallbacks.
  const audioSource = (): Partial<AudioSourceConfig> => config.value.audioSource ?? {}

  // Replaces the whole object. The stored state is repaired first and the new fields go on top
  // unchecked, so callers must pass valid values, and fields that belong together in one call.
  function change(fields: Partial<AudioSourceConfig>): void {
    config.value.audioSource = { ...repairAudioSource(config.value.audioSource), ...fields }
  }

  function saveDevice(
    field: 'microphoneDeviceId' | 'speakerDeviceId' | 'virtualMicOutputDeviceId',
    deviceId: string | null | undefined,
  ): void {
    // A missing id is stored as null, which clears the choice.
    change({ [field]: deviceId ?? null })
    console.debug(`[UserConfig] ${field} saved`)
  }

  function setPreferredMicrophoneEnabled(enabled: boolean): void {
    // Has to be read before the change, or the comparison below would find the new value and no
    // change would be reported.
    const previous = getPreferredMicrophoneEnabled()
    change({ preferredMicrophoneEnabled: enabled })
    // Setting the same value again still writes the repaired record; just the report is left out.
    if (previous === enabled) return
    // The ids go through hashDiagnosticValue before they enter the report.
    const { microphoneDeviceId, speakerDeviceId } = audioSource()
    reportAudioDiagnostic('preferred_microphone_enabled_changed', {
      phase: 'microphone_preference',
      previous_preferred_microphone_enabled: previous,
      preferred_microphone_enabled: enabled,
      cached_microphone_id_hash: hashDiagnosticValue(microphoneDeviceId),
      cached_speaker_id_hash: hashDiagnosticValue(speakerDeviceId),
      persisted_immediately: true,
    })
  }

  function setWindowsSystemAudioExcludeSelfEnabled(flag: boolean): void {
    const previous = getWindowsSystemAudioExcludeSelfEnabled()
    const enabled = Boolean(flag)
    // Builds the flag, its version and the capture mode in one go. Storing the flag alone over an
    // older version would have it read as false.
    const preference = windowsExcludeSelf(enabled)
    change(preference)
    if (previous === enabled) return
    reportAudioDiagnostic('windows_system_audio_exclude_self_enabled_changed', {
      phase: 'windows_system_audio_capture_preference',
      previous_windows_system_audio_exclude_self_enabled: previous,
      windows_system_audio_exclude_self_enabled: enabled,
      windows_system_audio_capture_mode: preference.windowsSystemAudioCaptureMode,
      persisted_immediately: true,
    })
  }

  // A stored false survives, and a missing value counts as true. The setters above can use this
  // constant because they run after createAudioSource has returned.
  const getPreferredMicrophoneEnabled = (): boolean => audioSource().preferredMicrophoneEnabled ?? true
  // Asks the shared rule instead of reading the flag, so an answer of another version counts as
  // false here just as it does in repairAudioSource.
  const getWindowsSystemAudioExcludeSelfEnabled = (): boolean =>
    resolveWindowsExcludeSelfPreference(config.value.audioSource)

  return {
    // An empty id reads as null too, which ?? would let through.
    getCachedMicrophoneDeviceId: (): string | null => audioSource().microphoneDeviceId || null,
    getCachedSpeakerDeviceId: (): string | null => audioSource().speakerDeviceId || null,
    getCachedVirtualMicOutputDeviceId: (): string | null => audioSource().virtualMicOutputDeviceId || null,
    saveMicrophoneDeviceId: (id?: string | null): void => saveDevice('microphoneDeviceId', id),
    saveSpeakerDeviceId: (id?: string | null): void => saveDevice('speakerDeviceId', id),
    saveVirtualMicOutputDeviceId: (id?: string | null): void => saveDevice('virtualMicOutputDeviceId', id),

    getPreferredMicrophoneEnabled,
    setPreferredMicrophoneEnabled,
    getPreferredDesktopSystemEnabled: (): boolean => audioSource().preferredDesktopSystemEnabled ?? true,
    setPreferredDesktopSystemEnabled: (preferredDesktopSystemEnabled: boolean): void =>
      change({ preferredDesktopSystemEnabled }),

    getVirtualMicEnabled: (): boolean => audioSource().virtualMicEnabled ?? false,
    setVirtualMicEnabled: (virtualMicEnabled: boolean): void => change({ virtualMicEnabled }),
    getVirtualMicMode: (): VirtualMicMode => audioSource().virtualMicMode || 'device',
    setVirtualMicMode: (virtualMicMode: VirtualMicMode): void => change({ virtualMicMode }),
    getVirtualMicKeepLocalPlayback: (): boolean => audioSource().virtualMicKeepLocalPlayback ?? true,
    setVirtualMicKeepLocalPlayback: (virtualMicKeepLocalPlayback: boolean): void =>
      change({ virtualMicKeepLocalPlayback }),

    getNativeMacVoiceMicEnabled: (): boolean => audioSource().nativeMacVoiceMicEnabled ?? false,
    // Both flags must be written together. When a record is loaded, mergeAudioSource sets the
    // first from the second, so the first alone would be lost at the next start.
    setNativeMacVoiceMicEnabled: (enabled: boolean): void =>
      change({ nativeMacVoiceMicEnabled: enabled, nativeMacVoiceProcessingEnabled: enabled }),

    getWindowsSystemAudioExcludeSelfEnabled,
    setWindowsSystemAudioExcludeSelfEnabled,
  }
}

/*
 * Builds the flat set of properties that audio diagnostics attach to their reports. The factory
 * binds the capture state once, and the function it returns reads that state anew on every call,
 * resolves the microphone and the speaker against the current lists, and merges in descriptions of
 * devices, streams and label hints. It changes nothing in the state, so it can be called in the
 * middle of a failure.
 */
import { describeAudioDevice, describeMediaStream, hashDiagnosticValue } from '@/core/diagnostics'
import type { CaptureState } from '../state'
import type { AudioDeviceOption, DiagnosticProperties } from '../types'
import { describeDeviceListHints, describeVirtualDeviceHints, pickDefaultAudioDeviceId } from './labels'

/**
 * The argument is the microphone the caller asked for, which may differ from the one in the state,
 * for instance while a fallback is being tried.
 */
export type BuildAudioDiagnosticSnapshot = (requestedId?: string | null) => DiagnosticProperties

/** The picture of the store that nearly every audio diagnostic carries. Ids and labels go hashed. */
export function createDiagnosticSnapshot(state: CaptureState): BuildAudioDiagnosticSnapshot {
  return (requestedId) => {
    // The microphone is looked up by the requested id, the speaker by the id in the state. Fields
    // named selected_microphone therefore describe the request, and current_microphone_id_hash the
    // stored choice.
    const microphone = findSelected(state.microphoneSources, requestedId)
    const speaker = findSelected(state.speakerSources, state.currentSpeakerId)
    // The spread parts each add keys under their own prefix. A later key would silently overwrite
    // an earlier one of the same name, so a new field needs a name of its own.
    return {
      device_state: state.deviceState,
      recording_state: state.recordingState,
      current_source_type: state.currentSourceType,
      microphone_enabled: state.microphoneEnabled,
      system_enabled: state.systemEnabled,
      current_microphone_id_hash: hashDiagnosticValue(state.currentMicrophoneId),
      requested_microphone_id_hash: hashDiagnosticValue(requestedId),
      selected_microphone_mode: requestedId ? 'explicit' : 'default',
      current_speaker_id_hash: hashDiagnosticValue(state.currentSpeakerId),
      selected_speaker_mode: state.currentSpeakerId ? 'explicit' : 'default',
      selected_speaker_exists: speaker !== undefined,
      selected_speaker_label_hash: hashDiagnosticValue(speaker?.label),
      selected_speaker_device_id_hash: hashDiagnosticValue(speaker?.deviceId),
      current_actual_device_name_hash: hashDiagnosticValue(state.currentActualDeviceName),
      current_system_audio_source_type: state.currentSystemAudioSourceType,
      native_mac_voice_mic_active: state.nativeMacVoiceMicActive,
      native_mac_voice_mic_fallback_reason: state.nativeMacVoiceMicFallbackReason,
      native_mac_voice_mic_fallback_message: state.nativeMacVoiceMicFallbackMessage,
      mac_excluded_system_audio_active: state.macExcludedSystemAudioActive,
      native_windows_system_audio_active: state.nativeWindowsSystemAudioActive,
      native_windows_system_audio_target_pid: state.nativeWindowsSystemAudioTargetPid,
      is_initialized: state.initialized,
      is_recovering: state.isRecovering,
      is_audio_stream_recovering: state.isAudioStreamRecovering,
      is_app_in_background: state.isAppInBackground,
      audio_conflict_by_muted: state.audioConflictByMuted,
      microphone_source_count: state.microphoneSources.length,
      speaker_source_count: state.speakerSources.length,
      ios_microphone_speaker_binding_count: state.iosSpeakerBindings.length,
      audio_context_state: state.audioContext?.state ?? null,
      ...describeAudioDevice(microphone, 'selected_microphone'),
      ...describeMediaStream(state.activeStream, 'active_stream'),
      ...describeMediaStream(state.cachedMicrophoneStream, 'cached_microphone_stream'),
      ...describeMediaStream(state.detectionSystemStream, 'cached_system_stream'),
      ...describeMediaStream(state.lastValidSystemStream, 'last_valid_system_stream'),
      ...describeVirtualDeviceHints(microphone?.label, 'selected_microphone'),
      ...describeVirtualDeviceHints(speaker?.label, 'selected_speaker'),
      ...describeDeviceListHints([...state.microphoneSources, ...state.speakerSources]),
    }
  }
}

function findSelected(
  devices: readonly AudioDeviceOption[],
  id: string | null | undefined,
): AudioDeviceOption | undefined {
  // An empty string counts as no choice, just like null, and resolves to the list's default entry
  // or else its first.
  const wanted = id || pickDefaultAudioDeviceId(devices)
  // An explicit id that is not listed gives undefined rather than the default. With speaker 'x'
  // chosen and only 'default' listed, selected_speaker_exists is false; with no choice it is true.
  return devices.find(({ deviceId }) => deviceId === wanted)
}

/** What follows from the state by itself. The first three run inside the change that causes them. */
import { watch } from 'vue'
import { isIosApp, isUiForeground } from '@/core/platform'
import type { SystemAudioDetection } from './levels/detection'
import type { LevelMeters } from './levels/meters'
import { ACTIVE_LEVEL, type VolumeHistory } from './levels/volumeHistory'
import { iosBroadcastActive } from './phone/broadcastState'
import { phoneAudioPort } from './phone/port'
import { isNativeMicrophoneSettled, type CaptureState } from './state'

/** A new level of an iPhone's internal sound counts this much; the rest is what the meter showed. */
const IOS_LEVEL_WEIGHT = 0.45

export interface WatcherNeeds {
  detection: SystemAudioDetection
  history: Pick<VolumeHistory, 'recordVolumeSample'>
  meters: Pick<LevelMeters, 'pauseMeters' | 'resumeMeters'>
}

export function installWatchers(state: CaptureState, { detection, history, meters }: WatcherNeeds): void {
  /** Listens for any system sound, anew whenever something that it depends on has changed. */
  watch(
    () => [
      state.recordingState,
      state.deviceState,
      state.systemEnabled,
      state.activeStream,
      state.nativeWindowsSystemAudioActive,
      state.nativeOwnerActive,
      iosBroadcastActive.value,
    ],
    () => {
      detection.stopSystemAudioDetection()
      const isRecordingStream =
        state.recordingState === 'RECORDING' &&
        state.deviceState === 'READY' &&
        state.systemEnabled &&
        state.activeStream !== null
      const hasNativeSource =
        state.nativeWindowsSystemAudioActive ||
        state.nativeOwnerActive ||
        (isIosApp() && iosBroadcastActive.value)
      if (isRecordingStream && !hasNativeSource) detection.startSystemAudioDetection()
    },
    { flush: 'sync' },
  )

  /** An interruption ends with the recording that it interrupted. */
  watch(
    () => ({
      isRecording: state.recordingState === 'RECORDING',
      isSettled: isNativeMicrophoneSettled(state),
    }),
    ({ isRecording, isSettled }) => {
      if (isRecording && isSettled) return
      if (state.pendingInterruptionId && state.needsResume && isSettled) state.deviceState = 'ERROR'
      state.pendingInterruptionId = null
    },
    { flush: 'sync' },
  )

  watch(
    () => state.recordingState === 'RECORDING',
    (isRecording) => {
      if (isRecording) state.isInputLost = false
    },
    { flush: 'sync' },
  )

  watch(isUiForeground, (isForeground) => {
    if (isForeground) meters.resumeMeters()
    else meters.pauseMeters()
  })

  if (!isIosApp()) return
  phoneAudioPort.onIosAppAudioLevel((level) => {
    if (!state.systemEnabled || state.recordingState === 'IDLE') return
    const volume = Math.round(state.volume * (1 - IOS_LEVEL_WEIGHT) + level * IOS_LEVEL_WEIGHT)
    state.volume = volume
    state.systemVolume = volume
    state.microphoneVolume = 0
    if (volume > ACTIVE_LEVEL) state.systemAudioDetected = true
    history.recordVolumeSample('combined', volume)
    history.recordVolumeSample('system', volume)
  })
}

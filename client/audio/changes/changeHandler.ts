import { describeAudioDiagnosticError, reportAudioDiagnostic } from '@/core/diagnostics'
import { isAndroidApp, isIosApp } from '@/core/platform'
import {
  getNativeCurrentInputDevice,
  type AudioDeviceChangeEvent,
  type NativeInputDevice,
} from '../devices/audioDeviceListener'
import { areIdsHidden, type DeviceLists } from '../devices/deviceLists'
import type { BuildAudioDiagnosticSnapshot } from '../devices/diagnosticSnapshot'
import { isBluetoothOrHeadsetType } from '../devices/labels'
import type { EvidenceRecorder } from '../evidence/recorder'
import type { StreamRecovery } from '../health/recovery'
import type { SwitchAudioSource } from '../sources/switchAudioSource'
import type { SwitchQueue } from '../sources/switchQueue'
import type { SourceToggles } from '../sources/toggles'
import type { CaptureState } from '../state'

const COOL_DOWN_MS = 1000

export const AUDIO_DEVICE_SWITCHED_EVENT = 'audioDeviceSwitched'

/** The input followed a newly connected device. */
export interface AudioDeviceSwitched {
  deviceName: string
  automatic: true
}

export interface ChangeHandlerNeeds {
  buildAudioDiagnosticSnapshot: BuildAudioDiagnosticSnapshot
  evidence: Pick<EvidenceRecorder, 'note'>
  lists: Pick<DeviceLists, 'getMicrophoneSources' | 'getSpeakerSources' | 'isSpeakerGone'>
  queue: Pick<SwitchQueue, 'whenIdle'>
  recovery: Pick<StreamRecovery, 'isActiveStreamInvalid'>
  selectSpeaker(deviceId?: string | null): Promise<void>
  switchAudioSource: SwitchAudioSource
  toggleMicrophone: SourceToggles['toggleMicrophone']
}

export type HandleAudioDeviceChange = (
  notice: AudioDeviceChangeEvent,
  readCurrentInput?: () => Promise<NativeInputDevice | null>,
) => Promise<void>

/** Follows a change of devices: lists, lost devices, and the default microphone. */
export function createDeviceChangeHandler(
  state: CaptureState,
  needs: ChangeHandlerNeeds,
): HandleAudioDeviceChange {
  const { evidence, lists, queue, recovery, switchAudioSource, toggleMicrophone } = needs

  async function follow(
    notice: AudioDeviceChangeEvent,
    readCurrentInput: () => Promise<NativeInputDevice | null>,
  ): Promise<void> {
    const isPhone = isAndroidApp() || isIosApp()
    const isOutputOnly = isPhone && notice.isOutput === true && notice.isInput !== true
    const isLoss = isAndroidApp() && notice.changeType === 'disconnected' && !isOutputOnly
    const waited = isLoss && state.isAudioStreamRecovering
    if (waited) await queue.whenIdle()

    if (!isOutputOnly) await lists.getMicrophoneSources()
    await lists.getSpeakerSources()
    if (lists.isSpeakerGone(state.currentSpeakerId)) {
      console.warn('[AudioStream] the chosen speaker is gone')
      await needs.selectSpeaker(null)
    }
    // A change of devices opens nothing that was closed on purpose.
    if (isOutputOnly || state.deviceState === 'NO_DEVICE') return
    if (state.currentMicrophoneId) {
      if (isMicrophoneGone(state)) {
        console.warn('[AudioStream] the chosen microphone is gone')
        await toggleMicrophone(true, null, false, true, 'microphone_on', 'device_change')
      }
      return
    }
    if (!state.microphoneEnabled || (waited && !recovery.isActiveStreamInvalid())) return
    await followDefaultInput(readCurrentInput)
  }

  async function followDefaultInput(
    readCurrentInput: () => Promise<NativeInputDevice | null>,
  ): Promise<void> {
    const input = isIosApp() ? await readCurrentInput() : null
    await switchAudioSource({
      useMicrophone: true,
      useSystem: state.systemEnabled,
      evidenceOrigin: 'device_change',
    })
    if (!input || !isBluetoothOrHeadsetType(input.type)) return
    const detail: AudioDeviceSwitched = { deviceName: input.name, automatic: true }
    window.dispatchEvent(new CustomEvent(AUDIO_DEVICE_SWITCHED_EVENT, { detail }))
  }

  return async function handleAudioDeviceChange(notice, readCurrentInput = getNativeCurrentInputDevice) {
    evidence.note('device_change', { word: 'device_change' })
    state.deviceChangeLock = true
    try {
      await follow(notice, readCurrentInput)
    } catch (error) {
      console.error('[AudioStream] device change was not followed:', error)
      reportAudioDiagnostic('handle_device_change_failed', {
        phase: 'handle_device_change',
        ...needs.buildAudioDiagnosticSnapshot(state.currentMicrophoneId),
        ...describeAudioDiagnosticError(error),
      })
    } finally {
      setTimeout(() => {
        state.deviceChangeLock = false
      }, COOL_DOWN_MS)
    }
  }
}

const isMicrophoneGone = ({ microphoneSources, currentMicrophoneId }: CaptureState): boolean =>
  !areIdsHidden(microphoneSources) &&
  !microphoneSources.some(({ deviceId }) => deviceId === currentMicrophoneId)

/*
 * Brings the capture back in line after devices were connected or removed. A notice first
 * refreshes the lists and drops a speaker that is gone; then, once no switch is under way, the
 * microphone is compared with the one that is wanted. If it has to be opened, the request goes
 * through `open`, either with a definite id or with `null` for the default input. A failure on the
 * way is logged and reported instead of being thrown. `state.deviceChangeLock` is set before the
 * first step and outlasts the last.
 */
import { describeAudioDiagnosticError, reportAudioDiagnostic } from '@/core/diagnostics'
import { isAndroidApp, isIosApp } from '@/core/platform'
import {
  getNativeCurrentInputDevice,
  type AudioDeviceChangeEvent,
  type NativeInputDevice,
} from '../devices/audioDeviceListener'
import type { DeviceLists } from '../devices/deviceLists'
import type { BuildAudioDiagnosticSnapshot } from '../devices/diagnosticSnapshot'
import { isBluetoothOrHeadsetType } from '../devices/labels'
import type { MicrophoneChoice } from '../devices/microphoneChoice'
import type { EvidenceRecorder } from '../evidence/recorder'
import type { MicrophoneWishes } from '../sources/microphoneWishes'
import type { SwitchAudioSource } from '../sources/switchAudioSource'
import type { SwitchQueue } from '../sources/switchQueue'
import { isActiveStreamInvalid, type CaptureState } from '../state'

/**
 * Counted from the end of the handling, not from the notice.
 */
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
  microphoneChoice: Pick<MicrophoneChoice, 'findWanted'>
  queue: Pick<SwitchQueue, 'whenIdle'>
  selectSpeaker(deviceId?: string | null): Promise<void>
  switchAudioSource: SwitchAudioSource
  microphoneWishes: Pick<MicrophoneWishes, 'wish'>
}

/**
 * `readCurrentInput` is called on iOS alone, and there just when the default input is followed.
 */
export type HandleAudioDeviceChange = (
  notice: AudioDeviceChangeEvent,
  readCurrentInput?: () => Promise<NativeInputDevice | null>,
) => Promise<void>

/** Follows a change of devices: lists, lost and returned devices, and the default microphone. */
export function createDeviceChangeHandler(
  state: CaptureState,
  needs: ChangeHandlerNeeds,
): HandleAudioDeviceChange {
  const { evidence, lists, queue } = needs

  async function follow(
    notice: AudioDeviceChangeEvent,
    readCurrentInput: () => Promise<NativeInputDevice | null>,
  ): Promise<void> {
    const isPhone = isAndroidApp() || isIosApp()
    // The notice has to say outright that it concerns an output. One without either flag counts as
    // a change of inputs, and outside the phone apps every notice does.
    const isOutputOnly = isPhone && notice.isOutput === true && notice.isInput !== true
    const isLoss = isAndroidApp() && notice.changeType === 'disconnected' && !isOutputOnly
    // Noted before the wait, because the recovery may be over afterwards, and the decision further
    // down needs to know that there was one.
    const waited = isLoss && state.isAudioStreamRecovering
    if (waited) await queue.whenIdle()

    if (!isOutputOnly) await lists.getMicrophoneSources()
    await lists.getSpeakerSources()
    // Asked after the speakers were read again, so that the answer rests on the new list.
    if (lists.isSpeakerGone(state.currentSpeakerId)) {
      console.warn('[AudioStream] the chosen speaker is gone')
      await needs.selectSpeaker(null)
    }
    // Lists and speaker are done by now; an output has no bearing on the microphone.
    if (isOutputOnly) return
    // Whoever is just switching sources may have to do with the same device.
    await queue.whenIdle()
    // A change of devices opens nothing that was closed on purpose.
    if (!state.microphoneEnabled || state.deviceState === 'NO_DEVICE') return
    // Looked up after the wait, so that it is compared with what the last switch left behind.
    const wantedId = needs.microphoneChoice.findWanted(state.microphoneSources)
    const isInOrder = state.deviceState === 'READY' && !isActiveStreamInvalid(state)
    // With no particular microphone wanted, the default one is opened again even if the stream is
    // fine. The exception is a loss whose recovery was waited for and left everything in order; a
    // second opening would gain nothing. A wanted microphone is left alone while it is the current
    // one and in order: with 'mine' wanted, current and `READY`, nothing happens.
    if (wantedId === null) {
      // Another device may be the default now.
      if (!waited || !isInOrder) await followDefaultInput(readCurrentInput)
    } else if (wantedId !== state.currentMicrophoneId || !isInOrder) {
      await open(wantedId)
    }
  }

  async function open(deviceId: string | null): Promise<void> {
    // Read before the wish is made, so that `rollBack` can return to the microphone that was
    // current until now.
    const { currentMicrophoneId } = state
    const wish = needs.microphoneWishes.wish(true, deviceId)
    await needs.switchAudioSource({
      useMicrophone: true,
      useSystem: state.systemEnabled,
      deviceId,
      evidenceOrigin: 'device_change',
      // Puts the old id back but leaves the microphone switched on. If it were switched off here,
      // the check in `follow` would ignore the next device that is plugged in.
      rollBack: () => wish.replace(true, currentMicrophoneId),
    })
  }

  async function followDefaultInput(
    readCurrentInput: () => Promise<NativeInputDevice | null>,
  ): Promise<void> {
    // Elsewhere this stays `null`, so the default input is still opened but no headset is
    // announced.
    const input = isIosApp() ? await readCurrentInput() : null
    await open(null)
    if (!input || !isBluetoothOrHeadsetType(input.type)) return
    // Reached after `open` has succeeded, since a failure throws past it; a headset that could not
    // be opened is not announced.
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
      // Sits in `finally` so that a failed change releases the lock as well.
      setTimeout(() => {
        state.deviceChangeLock = false
      }, COOL_DOWN_MS)
    }
  }
}

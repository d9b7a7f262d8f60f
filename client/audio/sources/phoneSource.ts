/** What a source switch does where the phone's native session owns the sound. */
import { fieldsOf } from '@shared/util/record'
import { usePermissionStore } from '../permission/store'
import { phoneAudioPort } from '../phone/port'
import type { AudioOperationRecord, MobileAudioSession } from '../phone/types'
import type { NativeCapture } from '../phone/nativeCapture'
import type { PhoneTaskAudioPort } from '../phone/taskAudio'
import { localisedError } from '../failures'
import type { MessageKey } from '@/locales'
import type { CaptureState } from '../state'
import type { SwitchRequest } from './switchRequest'

/**
 * Codes without an entry keep their original error.
 */
const REFUSALS: Record<string, MessageKey> = {
  permission_denied: 'permission.microphonePermissionDenied',
  native_audio_route_not_ready: 'audioSource.nativeRouteNotReady',
  native_audio_select_failed: 'audioSource.nativeRouteSelectionFailed',
  native_audio_capture_failed: 'audioSource.nativeCaptureFailed',
}

export interface PhoneSourceNeeds {
  taskAudio: Pick<PhoneTaskAudioPort, 'endAndroidReconnectAudioRetention'>
  nativeCapture: Pick<NativeCapture, 'hearsMicrophone'>
}

export async function switchPhoneSource(
  state: CaptureState,
  session: MobileAudioSession,
  { taskAudio, nativeCapture }: PhoneSourceNeeds,
  request: SwitchRequest,
  record?: AudioOperationRecord,
): Promise<void> {
  const { useMicrophone, useSystem, deviceId = null } = request

  // The flags fall before the awaited stop and the volumes after it. If the stop rejects, the
  // session no longer counts as owner, but the last volumes stay.
  async function closeMicrophone(): Promise<void> {
    state.needsResume = false
    taskAudio.endAndroidReconnectAudioRetention(true)
    state.nativeOwnerActive = false
    await session.stopMicrophone(record)
    state.microphoneVolume = 0
    state.volume = 0
  }

  /** With a refused change of device the phone may or may not have ended the capture that ran. */
  async function closeIfSilent(): Promise<void> {
    // Without native ownership there is no capture to close. A microphone that is still heard
    // keeps running, and with it `nativeOwnerActive`.
    if (!state.nativeOwnerActive || (await nativeCapture.hearsMicrophone())) return
    // A failed stop is only logged, so that the caller gets the refusal that led here.
    await closeMicrophone().catch((error: unknown) =>
      console.error('[AudioStream] the silent phone microphone did not stop:', error),
    )
  }

  // System audio wins here: with both wanted, the phone microphone is closed as well and the
  // source becomes `system`.
  if (!useMicrophone || useSystem) {
    await closeMicrophone()
    state.currentSourceType = useSystem ? 'system' : null
    state.deviceState = useSystem ? 'READY' : 'NO_DEVICE'
    return
  }
  // The silence check is awaited before the error goes on, because the caller reads
  // `nativeOwnerActive` to choose between `READY` and `ERROR`.
  const route = await usePermissionStore()
    .withMicrophoneNotice(() => session.useMicrophone(deviceId, record))
    .catch(async (error: unknown) => {
      await closeIfSilent()
      throw mapRefusal(error)
    })
  // Not awaited, so the report cannot hold up the switch.
  void phoneAudioPort.reportAndroidAudioInputDiagnostic(
    'capture_ready',
    state.microphoneSources,
    undefined,
    deviceId,
  )
  state.needsResume = false
  state.nativeOwnerActive = true
  state.currentActualDeviceName = route.inputs?.[0]?.name ?? null
  state.currentSourceType = 'microphone'
  state.deviceState = 'READY'
}

/**
 * Turns a known refusal into a localised error and keeps its code. For example,
 * `native_audio_capture_failed` gets the message `audioSource.nativeCaptureFailed`, while an
 * unknown code returns the very same error. `Object.hasOwn` keeps a code such as `toString` from
 * matching an inherited property.
 */
function mapRefusal(error: unknown): unknown {
  const { code } = fieldsOf(error)
  const key = typeof code === 'string' && Object.hasOwn(REFUSALS, code) ? REFUSALS[code] : undefined
  if (!key) return error
  // Browsers use this name for a refused microphone, so the phone's refusal can be recognised in
  // the same way.
  const name = code === 'permission_denied' ? 'NotAllowedError' : undefined
  return Object.assign(localisedError(key, error, name), { code })
}

/** An iPhone's internal sound travels through the broadcast extension; the page only keeps the books. */
export function applyIosInternalAudio(state: CaptureState): void {
  state.microphoneEnabled = false
  state.currentMicrophoneId = null
  state.systemEnabled = true
  state.currentSourceType = 'system'
  state.currentSystemAudioSourceType = 'unknown'
  state.deviceState = 'READY'
}

/*
 * Asks for access to the microphone or the system audio and turns the outcome into a permission
 * state. `request` opens the source; a failure is sorted by the name of its error, with refusals
 * becoming `denied` and the rest `unavailable`. For the microphone it also keeps a message key in
 * `microphoneTrouble`, which the next success clears. The level meter shares the error checks and
 * `stopTracks`.
 */
import { ref } from 'vue'
import { refusedMicrophoneKey, useAudioStreamStore } from '@/audio'
import { isBrowser, isDesktopBrowser } from '@/core/platform'
import type { MessageKey } from '@/locales'
import type { PermissionKind, PermissionState } from '../flow/stepMachine'

export const hasErrorName = (error: unknown, ...names: string[]): boolean =>
  error instanceof Error && names.includes(error.name)

export const isRefusal = (error: unknown): boolean => hasErrorName(error, 'NotAllowedError', 'SecurityError')

export function stopTracks(stream: MediaStream | undefined): void {
  for (const track of stream?.getTracks() ?? []) track.stop()
}

async function probeMicrophone(): Promise<PermissionState> {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true })
  const hasSound = stream.getAudioTracks().length > 0
  // The stream was opened only to ask, and the microphone would stay in use if its tracks weren't
  // stopped.
  stopTracks(stream)
  return hasSound ? 'granted' : 'unavailable'
}

/** What "denied" and "unavailable" don't say: that there is no microphone, or where a browser allows it again. */
export function microphoneTroubleKey(error: unknown): MessageKey | undefined {
  // A missing microphone is named on every platform, so this comes before the browser check. A
  // `NotReadableError` passes both checks without a match and gives no key.
  if (hasErrorName(error, 'NotFoundError')) return 'uiText.audioNoMicrophone'
  if (!isBrowser() || !isRefusal(error)) return undefined
  return isDesktopBrowser() ? refusedMicrophoneKey(error) : 'permission.microphoneDeniedInBrowser'
}

export function createCapturePermissions() {
  const microphoneTrouble = ref<MessageKey>()

  /** Opens the source once and lets go of it, which makes the system ask where it hasn't yet. */
  async function request(kind: PermissionKind): Promise<PermissionState> {
    try {
      if (kind === 'microphone') {
        const state = await probeMicrophone()
        microphoneTrouble.value = undefined
        return state
      }
      await useAudioStreamStore().requestSystemAudioPermission()
      return 'granted'
    } catch (error) {
      if (kind === 'microphone') microphoneTrouble.value = microphoneTroubleKey(error)
      return isRefusal(error) ? 'denied' : 'unavailable'
    }
  }

  return { request, microphoneTrouble }
}

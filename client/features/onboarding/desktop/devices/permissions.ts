import { useAudioStreamStore } from '@/audio'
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
  stopTracks(stream)
  return hasSound ? 'granted' : 'unavailable'
}

/** Opens the source once and lets go of it, which makes the system ask where it hasn't yet. */
export async function requestCapturePermission(kind: PermissionKind): Promise<PermissionState> {
  try {
    if (kind === 'microphone') return await probeMicrophone()
    await useAudioStreamStore().requestSystemAudioPermission()
    return 'granted'
  } catch (error) {
    return isRefusal(error) ? 'denied' : 'unavailable'
  }
}

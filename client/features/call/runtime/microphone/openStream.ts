/** Asks the platform for a microphone, and for another one where that is of any use. */
import { pickDefaultAudioDeviceId } from '@/audio'
import { isBrowser } from '@/core/platform'
import { isMicrophonePermissionError } from '../../api/failures'
import { DEFAULT_DEVICE } from '../state'

export interface OpenedStream {
  stream: MediaStream
  /** The one that was asked for, or the default one. */
  deviceId: string
}

const request = (deviceId?: string): Promise<MediaStream> =>
  navigator.mediaDevices.getUserMedia({
    audio: {
      channelCount: 1,
      echoCancellation: true,
      noiseSuppression: true,
      autoGainControl: true,
      ...(deviceId && { deviceId: { exact: deviceId } }),
    },
  })

export const isNamedDevice = (deviceId: string | null): deviceId is string =>
  Boolean(deviceId) && deviceId !== DEFAULT_DEVICE

export function stopTracks(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop()
}

/** Asked for no device, a browser takes its own favourite and not the system's default. */
async function openDefault(isStrict: boolean): Promise<MediaStream> {
  if (!isBrowser()) return request()
  try {
    const inputs = (await navigator.mediaDevices.enumerateDevices()).filter(
      ({ kind }) => kind === 'audioinput',
    )
    return await request(pickDefaultAudioDeviceId(inputs) ?? DEFAULT_DEVICE)
  } catch (error) {
    if (isStrict || isMicrophonePermissionError(error)) throw error
    return request()
  }
}

/** This device and no other. */
export async function openExactStream(deviceId: string | null, isStrict = false): Promise<OpenedStream> {
  if (isNamedDevice(deviceId)) return { stream: await request(deviceId), deviceId }
  return { stream: await openDefault(isStrict), deviceId: DEFAULT_DEVICE }
}

/** This device, else the default one. A browser's user who has refused is not asked again. */
export async function openStream(deviceId: string | null, isWanted: () => boolean): Promise<OpenedStream> {
  try {
    return await openExactStream(deviceId)
  } catch (error) {
    const isRefused = isBrowser() && isMicrophonePermissionError(error)
    if (!isNamedDevice(deviceId) || isRefused || !isWanted()) throw error
    return openExactStream(null)
  }
}

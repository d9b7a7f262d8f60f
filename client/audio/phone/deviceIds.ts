/** Ids of the phone's native inputs, as device lists and the user's configuration keep them. */
import type { MobileAudioSelection } from './types'

const PREFIX = 'mobile-native:'
const PHONE_ID = `${PREFIX}phone`

export function parseMobileAudioDeviceId(deviceId?: string | null): MobileAudioSelection {
  if (!deviceId || deviceId === 'default') return { kind: 'system' }
  if (deviceId === PHONE_ID) return { kind: 'phone' }
  if (!deviceId.startsWith(PREFIX)) throw new Error('mobile_audio_legacy_device_unavailable')
  return { kind: 'device', id: deviceId.slice(PREFIX.length) }
}

export function mobileAudioSelectionToDeviceId(selection: MobileAudioSelection): string | null {
  if (selection.kind === 'system') return null
  return selection.kind === 'phone' ? PHONE_ID : PREFIX + selection.id
}

export const toMobileAudioDeviceId = ({ kind, id }: { kind: string; id: string }): string =>
  kind === 'phone' ? PHONE_ID : PREFIX + id

/** Inputs that an Android shell switches itself, while the page captures. */
export const isAndroidInputRouteId = (deviceId?: string | null): boolean =>
  deviceId?.startsWith('android-input:') ?? false

/** The rows of the device lists: what they are called, and how a choice is told from its row. */
import { SYSTEM_AUDIO_NAME, TRANSLATION_MIC_NAME } from '@shared/desktop/soundDevices'
import type { AudioDeviceOption } from '../types'
import { isApp } from '@/core/platform'
import { t } from '@/locales'

/** Stands first in every list for the system's own choice. */
export const DEFAULT_DEVICE = 'default'

export interface DeviceRow {
  deviceId: string
  label: string
  isSelected: boolean
  /** Chosen, but not yet in use. */
  isPending?: boolean
}

type Device = Pick<AudioDeviceOption, 'deviceId' | 'label'>

/** The client would translate its own voice, or the computer's sound as the speaker's. */
const isMadeByShell = ({ label }: Device): boolean =>
  [SYSTEM_AUDIO_NAME, TRANSLATION_MIC_NAME].some((name) => label.startsWith(name))

/**
 * Browsers hide the ids until a microphone was allowed; a device without one can't be chosen. In Firefox
 * devices of one name share an id, and so a row.
 */
export function withDefault(devices: readonly Device[]): Device[] {
  const choices = devices.filter((device) => device.deviceId && !isMadeByShell(device))
  const rows = [{ deviceId: DEFAULT_DEVICE, label: '' }, ...choices]
  return [...new Map(rows.map((row) => [row.deviceId, row])).values()]
}

export const isSameDevice = (one: string, other: string): boolean =>
  (one || DEFAULT_DEVICE) === (other || DEFAULT_DEVICE)

const OWN_MICROPHONE = /^(iphone|ipad)\s*(microphone|麦克风|麥克風)$/i
/** Android's built-in microphone among the input routes. */
const OWN_ROUTE = 'android-input:2:'

const isOwnMicrophone = ({ deviceId, label }: Device): boolean =>
  deviceId.startsWith(OWN_ROUTE) || label === t('audioSource.phoneMicrophone') || OWN_MICROPHONE.test(label)

/** Android calls every headset so. */
export const isNamelessHeadset = ({ label }: Pick<Device, 'label'>): boolean =>
  label.toLowerCase() === 'bluetooth headset'

/** `headsetName` is that of the one nameless headset, where it is known. */
export function labelMicrophone(device: Device, headsetName: string | null): string {
  if (device.deviceId === DEFAULT_DEVICE) {
    return t(isApp() ? 'audioSource.followSystem' : 'audioSource.defaultMicrophone')
  }
  if (isApp() && isOwnMicrophone(device)) return t('audioSource.phoneDevice')
  if (headsetName && isNamelessHeadset(device)) return headsetName
  return device.label || t('audioSource.unknownDevice')
}

export function labelSpeaker(device: Device, followsSystem: boolean): string {
  if (device.deviceId !== DEFAULT_DEVICE) return device.label || t('audioSource.unknownDevice')
  return t(followsSystem ? 'audioSource.followSystem' : 'audioSource.defaultSpeaker')
}

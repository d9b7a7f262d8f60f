/** Which device the service sees: what counts as one depends on where the client runs. */
import type { AccessDeviceType } from '@shared/desktop/system'
import { ensureClientInstanceId } from '../credentials/clientInstance'
import { desktopApi, isDesktop } from '../platform/desktop'
import { isNativeFeatureSupported } from '../platform/featureSupport'
import { hasPrivacyConsent } from '../platform/marks'
import { NATIVE_FEATURE } from '../platform/nativeFeatures'
import { isAndroidApp, isApp, PHONE_PLUGIN, phonePlugin } from '../platform/plugins'
import { answerInTime } from './probe'

export interface AccessDeviceIdentity {
  type: AccessDeviceType | 'android_app_device' | 'ios_vendor' | 'web_instance'
  id: string
}

/** Ids of the machine itself. The shell finds them late, so any other answer is asked for again. */
const HARDWARE_TYPES: readonly string[] = ['windows_smbios', 'mac_platform']

interface DeviceIdPlugin {
  getId(): Promise<{ identifier?: string }>
}

async function desktopIdentity(): Promise<AccessDeviceIdentity | null> {
  const api = desktopApi()
  if (api?.getAccessDeviceIdentity && isNativeFeatureSupported(NATIVE_FEATURE.DESKTOP_SYSTEM_DEVICE)) {
    return api.getAccessDeviceIdentity()
  }
  if (api?.getAccessDeviceId && isNativeFeatureSupported(NATIVE_FEATURE.DESKTOP_ACCESS_DEVICE)) {
    const id = await api.getAccessDeviceId()
    return id ? { type: 'desktop_installation', id } : null
  }
  return null
}

async function iosIdentity(): Promise<AccessDeviceIdentity | null> {
  if (!isNativeFeatureSupported(NATIVE_FEATURE.MOBILE_DEVICE_INFO)) return null
  const answer = await phonePlugin<DeviceIdPlugin>(PHONE_PLUGIN.device)?.getId()
  return answer?.identifier ? { type: 'ios_vendor', id: answer.identifier } : null
}

/** Asks anew at every call. */
export async function resolveAccessDeviceIdentity(): Promise<AccessDeviceIdentity | null> {
  if (isDesktop()) return desktopIdentity()
  if (isAndroidApp()) return { type: 'android_app_device', id: await ensureClientInstanceId() }
  if (isApp()) return iosIdentity()
  return { type: 'web_instance', id: await ensureClientInstanceId() }
}

/** The Android app may not name the device before the privacy terms are accepted. */
export const hasDeviceIdentityConsent = (): boolean => !isAndroidApp() || hasPrivacyConsent()

let probe: Promise<AccessDeviceIdentity | null> | null = null

async function probeOnce(): Promise<AccessDeviceIdentity | null> {
  const identity = await answerInTime(resolveAccessDeviceIdentity())
  const final = identity !== null && (!isDesktop() || HARDWARE_TYPES.includes(identity.type))
  if (!final) probe = null
  return identity
}

/** The identity that requests carry; never fails and never takes long. */
export async function cachedAccessDeviceIdentity(): Promise<AccessDeviceIdentity | null> {
  if (!hasDeviceIdentityConsent()) return null
  if (!isDesktop() && !isApp()) return answerInTime(resolveAccessDeviceIdentity())
  probe ??= probeOnce()
  return probe
}

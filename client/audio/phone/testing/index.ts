/** Puts the page of a test into a phone. What the client expects of its plugins is checked against them. */
import { type NativeFeature, type VersionPort, versionPort } from '@/core/platform'
import { connectPort } from '@/core/port'
import { createPhone, type FakePhone, type PhonePlatform } from '../../../../local/phone'
import type { IosAppAudioPlugin } from '../native/broadcast/plugin'
import type { MobileAudioPlugin } from '../native/session/plugin'

export interface PhoneInTest extends FakePhone {
  readonly mobileAudio: FakePhone['mobileAudio'] & MobileAudioPlugin
  readonly iosAppAudio: FakePhone['iosAppAudio'] & IosAppAudioPlugin
}

/**
 * Copied when the module loads, before installPhone connects anything, so that removePhone has the
 * former answers to put back. The connected running() also asks this copy, since asking
 * versionPort there would lead back to itself.
 */
const elsewhere: VersionPort = { ...versionPort }

export function installPhone(
  platform: PhonePlatform,
  capabilities: readonly NativeFeature[] = [],
): PhoneInTest {
  const phone: PhoneInTest = createPhone(platform, capabilities)
  phone.install()
  connectPort(versionPort, {
    // The object is built at each call, so the capabilities are read from the phone at that moment
    // and not frozen at installation.
    running: () => ({
      ...elsewhere.running(),
      platform,
      appVersionCode: 300_000,
      nativeCapabilities: phone.rovaraDir.capabilities,
    }),
  })
  return phone
}

/**
 * Belongs after every installPhone: it takes the phone away and reconnects the saved version
 * answers, so that the next test starts outside a phone.
 */
export function removePhone(phone: PhoneInTest): void {
  phone.remove()
  connectPort(versionPort, elsewhere)
}

/** Which macOS this is, and what of the system's sound it lets the shell use. */
import { release } from 'node:os'
import { systemPreferences } from 'electron'
import { TRANSLATION_MIC_NAME } from '@shared/desktop/soundDevices'
import type { MacVirtualMicStatus } from '@shared/desktop/virtualMic'
import { isMac, systemName } from '@shared/systemName'
import { isSystemPlayed } from '../../device/nativeParts'

/** The first version that can tap the sound of single programs. */
const MINIMUM_VERSION = '14.2'
/** A machine that only plays macOS plays that version. */
const PLAYED_RELEASE = '23.2.0'

const numbersOf = (version: string): number[] => version.split('.').map((part) => parseInt(part, 10))

/** Since Darwin 20 the versions of system and kernel go side by side. */
export function macOsVersionFromDarwin(kernelRelease: string): string | null {
  const [major = NaN, minor, patch] = numbersOf(kernelRelease)
  return major >= 20 ? `${major - 9}.${minor || 0}.${patch || 0}` : null
}

/** Patch levels don't count. */
function compareMacOsVersions(a: string, b: string): number {
  const [majorA, minorA] = numbersOf(a)
  const [majorB, minorB] = numbersOf(b)
  return (majorA || 0) - (majorB || 0) || (minorA || 0) - (minorB || 0)
}

const kernelRelease = (): string => (isMac && isSystemPlayed ? PLAYED_RELEASE : release())

export function getMacVirtualMicSupport(darwinKernelVersion = kernelRelease()): MacVirtualMicStatus {
  const version = isMac ? macOsVersionFromDarwin(darwinKernelVersion) : null
  const supported = version !== null && compareMacOsVersions(version, MINIMUM_VERSION) >= 0
  const access = (medium: 'microphone' | 'screen'): string =>
    isMac ? systemPreferences.getMediaAccessStatus(medium) : 'unknown'
  return {
    supported,
    supportReason: !isMac ? 'not-mac' : supported ? 'ok' : 'system-too-old',
    platform: systemName,
    darwinKernelVersion,
    currentMacOsVersion: version,
    minimumMacOsVersion: MINIMUM_VERSION,
    microphoneAccess: access('microphone'),
    screenAccess: access('screen'),
    nativeHelperReady: false,
    relayDeviceName: TRANSLATION_MIC_NAME,
  }
}

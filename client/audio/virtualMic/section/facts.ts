/** What is known of the virtual microphone on this machine, and the words for it. */
import type { MacVirtualMicStatus, WindowsVirtualMicStatus } from '@shared/desktop/virtualMic'
import type { MessageKey, t as lookUp } from '@/locales'
import { isWindowsVirtualMicReady, type WindowsVirtualMicFallback } from '../status'

/**
 * A snapshot from which the functions below derive state and wording without changing it. Whoever
 * shows the result must call them again when a fact changes.
 */
export interface VirtualMicFacts {
  /** The route of the system that this shell offers. */
  route: 'mac' | 'windows' | null
  /**
   * Both statuses are present whatever the route is: the macOS version and helper texts are
   * composed even when the route is windows or null.
   */
  mac: MacVirtualMicStatus
  windows: WindowsVirtualMicStatus
  /** The user has switched this route on. */
  isEnabled: boolean
  isInstalling: boolean
  isRebootPending: boolean
  /**
   * Null when nothing stands in the way of the Windows driver.
   */
  fallback: WindowsVirtualMicFallback | null
}

export type VirtualMicInstallState = 'missing' | 'ready' | 'active'

/**
 * A running relay alone is not enough: while the user has the route off, the microphone does not
 * count as active.
 */
const isRelayActive = ({ isEnabled, windows }: VirtualMicFacts): boolean => isEnabled && windows.relayRunning

/**
 * macOS has no install step here, so a supported Mac is never missing. If it is switched on while
 * its helper is still pending, it is ready, and it becomes active once the helper stands. Windows
 * must be both supported and ready to leave missing.
 */
export function installStateOf(facts: VirtualMicFacts): VirtualMicInstallState {
  const { route, mac, windows, isEnabled } = facts
  if (route === 'mac' && mac.supported) return isEnabled && mac.nativeHelperReady ? 'active' : 'ready'
  if (route === 'windows' && windows.supported && isWindowsVirtualMicReady(windows)) {
    return isRelayActive(facts) ? 'active' : 'ready'
  }
  return 'missing'
}

type Values = Record<string, string | number>
/**
 * Functions below return the key with its values and leave the lookup to describeVirtualMic, so
 * they need no translator.
 */
type Text = readonly [key: MessageKey, values?: Values]

function macStatus({ mac, isEnabled }: VirtualMicFacts): Text {
  if (!mac.supported) {
    return ['audioSource.virtualMicMacStatusUnsupported', { version: mac.minimumMacOsVersion }]
  }
  if (!isEnabled) return ['audioSource.virtualMicMacStatusPrototypeReady']
  return mac.nativeHelperReady
    ? ['audioSource.virtualMicMacStatusEnabled']
    : ['audioSource.virtualMicMacStatusPrototypeEnabled']
}

/**
 * The order of the checks ranks the messages, since several can hold at once. A system without
 * support outranks everything, and a running install hides both a due restart and an older
 * fallback.
 */
function windowsStatus(facts: VirtualMicFacts): Text {
  const { windows, isInstalling, isRebootPending, fallback } = facts
  if (!windows.supported) {
    return windows.supportReason === 'loopback-unsupported'
      ? ['audioSource.virtualMicWinStatusLoopbackUnsupported']
      : ['audioSource.virtualMicWinStatusUnsupported']
  }
  const isReady = isWindowsVirtualMicReady(windows)
  if (isInstalling) return ['audioSource.virtualMicWinInstalling']
  // A restart that was asked for no longer matters once the driver is ready.
  if (isRebootPending && !isReady) return ['audioSource.virtualMicWinStatusRebootPending']
  // Must come before the check for readiness, or a driver that is installed but failed to load
  // would be called not installed.
  if (fallback === 'driver-load-failed') return ['audioSource.virtualMicWinStatusDriverLoadFailed']
  if (!isReady) return ['audioSource.virtualMicWinStatusNotInstalled']
  return isRelayActive(facts)
    ? ['audioSource.virtualMicWinStatusEnabled']
    : ['audioSource.virtualMicWinStatusReady']
}

function macDescription({ mac, isEnabled }: VirtualMicFacts): Text {
  const values = { device: mac.relayDeviceName, version: mac.minimumMacOsVersion }
  if (!mac.supported) return ['audioSource.virtualMicMacUnsupportedDescription', values]
  return isEnabled
    ? ['audioSource.virtualMicMacOfficialEnabledDescription', values]
    : ['audioSource.virtualMicMacPrototypeDescription', values]
}

function windowsDescription(facts: VirtualMicFacts): Text {
  const { windows } = facts
  const values = { device: windows.relayDeviceName, build: windows.minimumOsBuild }
  if (!windows.supported) return ['audioSource.virtualMicWinUnsupportedDescription', values]
  return isRelayActive(facts)
    ? ['audioSource.virtualMicWinEnabledDescription', values]
    : ['audioSource.virtualMicWinDescription', values]
}

/**
 * The cases cover each fallback without a default, so under strict null checks TypeScript objects
 * when a new one is added without a message. A problem code of 0, null or undefined is shown as
 * "-", while 39 is shown as 39.
 */
function fallbackMessage({ fallback, windows }: VirtualMicFacts): Text | null {
  switch (fallback) {
    case 'driver-load-failed':
      return ['audioSource.virtualMicWinFallbackDriverLoadFailed', { code: windows.deviceProblemCode || '-' }]
    case 'driver-package-missing':
      return ['audioSource.virtualMicWinFallbackPackageMissing']
    case 'unsupported-system':
      return ['audioSource.virtualMicWinFallbackUnsupported']
    case null:
      return null
  }
}

/**
 * An empty version is tested first, because without it neither of the other two texts could name
 * the current system.
 */
function macVersion({ mac }: VirtualMicFacts): Text {
  const { currentMacOsVersion: current, minimumMacOsVersion: minimum, supported } = mac
  if (!current) return ['audioSource.virtualMicMacVersionUnknown']
  return supported
    ? ['audioSource.virtualMicMacVersionReady', { version: current }]
    : ['audioSource.virtualMicMacVersionTooLow', { current, minimum }]
}

/**
 * On macOS the title does not depend on the state. Without a route the state is missing, so the
 * install title is used.
 */
function guideTitle(facts: VirtualMicFacts): Text {
  if (facts.route === 'mac') return ['audioSource.virtualMicMacGuideTitle']
  return installStateOf(facts) === 'missing'
    ? ['audioSource.virtualMicGuideTitleInstall']
    : ['audioSource.virtualMicGuideTitleUse']
}

/**
 * Returns finished strings in the language that t uses at the time of the call. Without a route,
 * general texts take the place of those for a system, and the fallback is an empty string when
 * there is nothing to explain.
 */
export function describeVirtualMic(facts: VirtualMicFacts, t: typeof lookUp) {
  const { route, mac, windows } = facts
  const say = ([key, values]: Text): string => t(key, values)
  const fallback = fallbackMessage(facts)
  return {
    status: say(
      route === 'mac'
        ? macStatus(facts)
        : route === 'windows'
          ? windowsStatus(facts)
          : ['audioSource.virtualMicStatusMissing'],
    ),
    description: say(
      route === 'mac'
        ? macDescription(facts)
        : route === 'windows'
          ? windowsDescription(facts)
          : ['audioSource.virtualMicInstallHint'],
    ),
    fallback: fallback ? say(fallback) : '',
    guideTitle: say(guideTitle(facts)),
    meetingInput:
      route === null
        ? t('audioSource.virtualMicMeetingFallback')
        : (route === 'mac' ? mac : windows).relayDeviceName,
    macVersion: say(macVersion(facts)),
    macHelper: t(
      mac.nativeHelperReady
        ? 'audioSource.virtualMicMacHelperReady'
        : 'audioSource.virtualMicMacHelperPending',
    ),
  }
}

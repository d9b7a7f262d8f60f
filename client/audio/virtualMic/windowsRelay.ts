/** The virtual microphone of Windows: a driver of ours, and a relay that feeds it the client's own sound. */
import type { WindowsVirtualMicStatus } from '@shared/desktop/virtualMic'
import type { AudioSourceConfig } from '@/core/deviceSettings'
import { useClientFeatureFlagsStore } from '@/core/flags'
import { desktopApi, isNativeFeatureSupported, NATIVE_FEATURE } from '@/core/platform'
import { tryRepeatedly } from './attempts'
import { reportWindowsVirtualMicRelayFailure } from './reports'
import { createDefaultWindowsVirtualMicStatus, isWindowsVirtualMicReady } from './status'

/**
 * Least time between the starts of two reads of the service's switch: one minute.
 */
const SWITCH_REFRESH_MS = 60_000

/** The service may take the whole route out of use. */
export function isWindowsVirtualMicRemotelyEnabled(): boolean {
  try {
    // Compared with true, so a value that isn't set yet counts as off.
    return useClientFeatureFlagsStore().windowsVirtualMicAvailable === true
  } catch {
    // Asked before the stores exist: nobody has allowed it yet.
    return false
  }
}
export const isWindowsVirtualMicRemotelyDisabled = (): boolean => !isWindowsVirtualMicRemotelyEnabled()

function bridge() {
  const {
    platform,
    getWindowsVirtualMicStatus,
    installWindowsVirtualMicDriver,
    setWindowsVirtualMicEnabled,
  } = desktopApi() ?? {}
  // Reading, switching and installing must all be there, or the shell counts as having no Windows
  // route. Outside the desktop the empty object leaves platform undefined, which ends here as
  // well.
  if (platform !== 'win32' || !getWindowsVirtualMicStatus || !setWindowsVirtualMicEnabled) return null
  return installWindowsVirtualMicDriver ? { getWindowsVirtualMicStatus } : null
}

export const supportsWindowsSystemVirtualMic = (): boolean =>
  isWindowsVirtualMicRemotelyEnabled() &&
  isNativeFeatureSupported(NATIVE_FEATURE.DESKTOP_WINDOWS_VIRTUAL_MIC) &&
  bridge() !== null

/**
 * An unsupported route isn't asked; the default status, with supported false, stands in for its
 * answer. Callers can therefore rely on a complete status.
 */
export const refreshWindowsVirtualMicStatus = async (): Promise<WindowsVirtualMicStatus> =>
  (supportsWindowsSystemVirtualMic() && (await bridge()?.getWindowsVirtualMicStatus())) ||
  createDefaultWindowsVirtualMicStatus()

export async function setWindowsVirtualMicRelay(enabled: boolean): Promise<WindowsVirtualMicStatus> {
  // Doesn't look at the service's switch, because the relay must still be stoppable after the
  // route has been withdrawn.
  const set = desktopApi()?.setWindowsVirtualMicEnabled
  if (!set) throw new Error('helper binary not found')
  return await set(enabled)
}

export async function stopWindowsSystemVirtualMicRelayForRemoteDisable(): Promise<void> {
  const api = desktopApi()
  // Asks for the setter directly: supportsWindowsSystemVirtualMic is already false when this is
  // needed.
  if (api?.platform !== 'win32' || !api.setWindowsVirtualMicEnabled) return
  try {
    await api.setWindowsVirtualMicEnabled(false)
  } catch (error) {
    console.warn('[windowsVirtualMic] The relay was not stopped:', error)
  }
}

export type WindowsVirtualMicChoice = Pick<AudioSourceConfig, 'virtualMicEnabled' | 'virtualMicMode'>

/**
 * Keeps its state in the closure, so each call gives an independent relay.
 */
export function createWindowsRelay() {
  let run: Promise<void> | null = null
  let switchRefresh: Promise<void> | null = null
  // Makes the first read due at once, as the time passed comes out as Infinity.
  let switchRefreshedAt = -Infinity
  let isStoppedForRemoteDisable = false

  async function refreshSwitch(): Promise<void> {
    try {
      await useClientFeatureFlagsStore().refreshWindowsVirtualMicSwitch()
    } catch (error) {
      console.debug('[windowsVirtualMic] The switch of the service was not read:', error)
    }
  }
  async function refreshWindowsVirtualMicRemoteSwitch(): Promise<void> {
    if (!switchRefresh && Date.now() - switchRefreshedAt >= SWITCH_REFRESH_MS) {
      // Noted before the request, so a failed read also counts. After a read at 0 s, a call at 30
      // s starts none and one at 60 s does; calls during a read wait for that same one.
      switchRefreshedAt = Date.now()
      switchRefresh = refreshSwitch().finally(() => (switchRefresh = null))
    }
    await switchRefresh
  }

  /** Fails when the shell does. */
  async function enableWindowsSystemVirtualMicRelay(): Promise<WindowsVirtualMicStatus> {
    // Starting again makes a later withdrawal by the service stop the relay once more.
    isStoppedForRemoteDisable = false
    const status = await setWindowsVirtualMicRelay(true)
    // The switch may have changed during the start. Then the relay is stopped, and the caller gets
    // the status after stopping.
    return isWindowsVirtualMicRemotelyDisabled() ? await setWindowsVirtualMicRelay(false) : status
  }

  async function connect(isWanted: () => boolean): Promise<void> {
    const isUsable = (): boolean => supportsWindowsSystemVirtualMic() && isWanted()
    let status: WindowsVirtualMicStatus | null = null
    let failure: unknown
    const isDone = await tryRepeatedly(async () => {
      status = await refreshWindowsVirtualMicStatus()
      // A missing driver or a relay that already runs leaves nothing to start, so it counts as
      // done and isn't reported.
      const isStartable = status.supported && isWindowsVirtualMicReady(status) && !status.relayRunning
      if (!isStartable || !isUsable()) return true
      try {
        const { relayRunning } = await enableWindowsSystemVirtualMicRelay()
        // A relay that doesn't run without having thrown asks for another try. If the service
        // withdrew the route, that try reads the default status, finds supported false and ends as
        // done.
        if (isWanted()) return relayRunning
        // Switched off while the relay was starting: the user has the last word.
        await setWindowsVirtualMicRelay(false)
        return true
      } catch (error) {
        failure = error
        return false
      }
    })
    // An error followed by a successful try isn't reported, nor are tries that ran out without an
    // error.
    if (isDone || !failure) return
    console.warn('[windowsVirtualMic] The relay did not start:', failure)
    reportWindowsVirtualMicRelayFailure(failure, status)
  }

  /** Starts the relay if the user has chosen it, also when that is asked many times at once. Never fails. */
  async function ensureWindowsSystemVirtualMicRelay(
    source: WindowsVirtualMicChoice | (() => WindowsVirtualMicChoice),
  ): Promise<void> {
    const isWanted = (): boolean => {
      // Evaluated anew at each check; a function as the source can return a config object that has
      // been replaced since.
      const { virtualMicEnabled, virtualMicMode } = typeof source === 'function' ? source() : source
      return virtualMicEnabled && virtualMicMode === 'windows-system'
    }
    if (!isWanted()) return
    if (desktopApi()?.platform === 'win32') await refreshWindowsVirtualMicRemoteSwitch()
    // Asked again because the user may have switched off while the service's switch was being
    // read.
    if (!isWanted()) return
    if (!supportsWindowsSystemVirtualMic()) {
      // Stops the relay only if the service's switch is the cause, and once until the next start,
      // however often this is called.
      if (isStoppedForRemoteDisable || !isWindowsVirtualMicRemotelyDisabled()) return
      isStoppedForRemoteDisable = true
      void stopWindowsSystemVirtualMicRelayForRemoteDisable()
      return
    }
    // Callers that arrive during a run join it, so three calls at once give one connect. It goes
    // by the source of the caller that began it, and the next call after its end starts afresh.
    run ??= connect(isWanted)
      .catch((error: unknown) => console.warn('[windowsVirtualMic] The relay was not started:', error))
      .finally(() => (run = null))
    await run
  }

  return { enableWindowsSystemVirtualMicRelay, ensureWindowsSystemVirtualMicRelay }
}

/**
 * One instance for the importers of this module, so that they share the run in progress and the
 * timing of the switch.
 */
export const { enableWindowsSystemVirtualMicRelay, ensureWindowsSystemVirtualMicRelay } = createWindowsRelay()

/** Installs the virtual microphone of Windows, switches it, and keeps its relay running while it is wanted. */
import { computed, ref } from 'vue'
import type { WindowsVirtualMicInstallResult } from '@shared/desktop/virtualMic'
import { toast } from '@/kit/toast'
import { desktopApi } from '@/core/platform'
import type { t as lookUp } from '@/locales'
import { reportWindowsVirtualMicInstallResult, reportWindowsVirtualMicRelayFailure } from '../reports'
import {
  classifyWindowsVirtualMicFallback,
  createDefaultWindowsVirtualMicStatus,
  isWindowsVirtualMicReady,
} from '../status'
import {
  enableWindowsSystemVirtualMicRelay,
  ensureWindowsSystemVirtualMicRelay,
  isWindowsVirtualMicRemotelyDisabled,
  refreshWindowsVirtualMicStatus,
  setWindowsVirtualMicRelay,
  supportsWindowsSystemVirtualMic,
} from '../windowsRelay'
import type { VirtualMicChoice, VirtualMicConfig } from './choice'
import type { SilentOption } from './macRoute'
import { shellFailure } from './shellFailure'
import { createShellStatus } from './shellStatus'

const LOG = '[AudioSourceDialog]'

/**
 * The fallback text comes as a function because it depends on the status at the moment of refusal,
 * not at creation.
 */
export interface WindowsRouteNeeds {
  choice: VirtualMicChoice
  userConfig: VirtualMicConfig
  t: typeof lookUp
  /** Why the driver can't be used, for the user. */
  fallbackMessage: () => string
}

export function createWindowsRoute({ choice, userConfig, t, fallbackMessage }: WindowsRouteNeeds) {
  // Status is shared by all operations below. Answers that come from reading go through read,
  // those that come with an install or a switch go through keep, and isReady and fallback follow
  // from it.
  const { current: status, read, keep } = createShellStatus(createDefaultWindowsVirtualMicStatus())
  const isInstalling = ref(false)
  // Set anew by each installer run that returns a result, and true only for 'reboot-required'.
  // While it is true, an installed driver without an interface isn't classified as
  // 'driver-load-failed'.
  const isRebootPending = ref(false)
  const isConnecting = ref(false)
  // A stored choice counts as off while the route is unsupported, although the choice itself
  // stays.
  const isEnabled = computed(
    () => supportsWindowsSystemVirtualMic() && choice.isEnabled.value && choice.isFor('windows-system'),
  )
  const isReady = computed(() => isWindowsVirtualMicReady(status.value))
  // Null means that nothing speaks against the driver, not that it is ready: an uninstalled driver
  // whose package is at hand also gives null.
  const fallback = computed(() =>
    supportsWindowsSystemVirtualMic()
      ? classifyWindowsVirtualMicFallback(status.value, { rebootPending: isRebootPending.value })
      : null,
  )
  const unsupportedText = (): string =>
    t('audioSource.virtualMicWinUnsupportedDescription', { build: status.value.minimumOsBuild })

  /** Takes seconds when the relay doesn't start, so nobody waits for it. */
  async function connect(): Promise<void> {
    // Each refresh that finds the relay down calls this without waiting, so a second call during a
    // start has to leave at once.
    if (isConnecting.value) return
    isConnecting.value = true
    try {
      // Handing over a function lets the relay look at the current setting after each wait and
      // notice that the user has switched it off meanwhile.
      await ensureWindowsSystemVirtualMicRelay(() => userConfig.config.audioSource)
      // The call before it returns nothing, so the status is read again to learn whether the relay
      // runs.
      await read(refreshWindowsVirtualMicStatus)
    } catch (error) {
      // Nobody awaits connect, so an error that left it would become an unhandled rejection.
      console.error(LOG, 'The relay was not started:', error)
    } finally {
      isConnecting.value = false
    }
  }

  async function refresh(): Promise<void> {
    if (!supportsWindowsSystemVirtualMic()) return
    try {
      await read(refreshWindowsVirtualMicStatus)
    } catch (error) {
      console.error(LOG, 'The state of the virtual microphone is unknown:', error)
      // A failed read says nothing about support, so the choice must not be touched on the
      // strength of an old status.
      return
    }
    if (!isEnabled.value) return
    // Now the shell has answered: an unsupported system loses the choice, while a ready driver
    // with a stopped relay gets a start in the background.
    if (!status.value.supported) choice.switchOff()
    else if (isReady.value && !status.value.relayRunning) void connect()
  }

  function tellInstallFailure({ errorCode, failureStage, exitCode }: WindowsVirtualMicInstallResult): void {
    // Relies on runInstaller having kept the new status first, since fallback is computed from it.
    // A device that didn't start gets the explanatory text only if the status also shows a driver
    // that failed to load.
    if (errorCode === 'device_not_started' && fallback.value === 'driver-load-failed') {
      toast.error(fallbackMessage())
    } else if (failureStage === 'elevation') {
      toast.error(t('audioSource.virtualMicWinInstallElevationFailed', { code: exitCode ?? '-' }))
    } else {
      toast.error(t('audioSource.virtualMicWinInstallFailed', { code: errorCode || 'unknown' }))
    }
  }

  function tellInstallResult(result: WindowsVirtualMicInstallResult): void {
    if (result.outcome === 'installed') toast.success(t('audioSource.virtualMicWinInstalledToast'))
    else if (result.outcome === 'cancelled') toast.warning(t('audioSource.virtualMicWinInstallCancelled'))
    else if (result.outcome === 'reboot-required') {
      // Outcomes other than these three are told as failures.
      toast.warning(t('audioSource.virtualMicWinInstallRebootRequired'))
    } else tellInstallFailure(result)
  }

  async function runInstaller(silent: boolean): Promise<boolean> {
    const startedAt = performance.now()
    const durationMs = (): number => performance.now() - startedAt
    try {
      const install = desktopApi()?.installWindowsVirtualMicDriver
      // Thrown into the catch below, so a shell without an installer ends like a failed call:
      // reported, told as 'ipc_failed' and answered with false.
      if (!install) throw new Error('The shell has no installer')
      const result = await install()
      const { outcome, failureStage, errorCode, exitCode, message } = result
      // Status and reboot flag come before the toast and the answer, which both read values
      // computed from them.
      keep(result.status)
      isRebootPending.value = outcome === 'reboot-required'
      reportWindowsVirtualMicInstallResult(outcome, result.status, { ...result, durationMs: durationMs() })
      if (outcome !== 'installed') {
        console.warn(LOG, 'Driver install:', { outcome, failureStage, errorCode, exitCode, message })
      }
      if (!silent) tellInstallResult(result)
      // The outcome alone isn't enough. A driver with relayProtocolVersion 2 where 1 is expected
      // answers false even after 'installed', and toggle then stops.
      return outcome === 'installed' && isReady.value
    } catch (error) {
      console.error(LOG, 'The driver could not be installed:', error)
      const failure = { message: shellFailure(error), errorCode: 'ipc_failed', durationMs: durationMs() }
      // No new status came back, so the last known one goes into the report.
      reportWindowsVirtualMicInstallResult('failed', status.value, failure)
      if (!silent) toast.error(t('audioSource.virtualMicWinInstallFailed', { code: 'ipc_failed' }))
      return false
    }
  }

  /** Answers whether the driver can be used now. */
  async function install({ silent = false }: SilentOption = {}): Promise<boolean> {
    // The return type false lets each check below tell the reason and answer in one statement.
    const refuse = (reason: string): false => {
      if (!silent) toast.warning(reason)
      return false
    }
    if (!supportsWindowsSystemVirtualMic() || !status.value.supported) return refuse(unsupportedText())
    // A second request during an installation gets false without a toast; it doesn't wait for the
    // first one's result.
    if (isInstalling.value) return false
    // Each fallback reason rules out installing, for example 'driver-package-missing'. With a
    // package at hand and no driver yet the reason is null and the installer runs.
    if (fallback.value) return refuse(fallbackMessage())
    isInstalling.value = true
    if (!silent) toast.info(t('audioSource.virtualMicWinInstallElevationHint'))
    try {
      // The await matters: without it the finally block would clear isInstalling while the
      // installer is still running.
      return await runInstaller(silent)
    } finally {
      isInstalling.value = false
    }
  }

  function tellSwitched(enabled: boolean): void {
    if (!enabled) {
      toast.success(t('audioSource.virtualMicDisabledToast'))
      return
    }
    toast.success(t('audioSource.virtualMicActivatedToast'))
    toast.info(t('audioSource.virtualMicWinActivatedHint', { device: status.value.relayDeviceName }))
  }

  async function toggle(enabled: boolean, { silent = false }: SilentOption = {}): Promise<void> {
    if (enabled) {
      // Support and driver are checked only for switching on, so switching off remains possible
      // whatever state the driver is in.
      if (!status.value.supported) {
        if (!silent) toast.warning(unsupportedText())
        return
      }
      if (!isReady.value && !(await install({ silent }))) return
      // Installing may have taken a while, so the service's switch is looked up again before the
      // relay is started.
      if (isWindowsVirtualMicRemotelyDisabled()) return
    }
    try {
      keep(await (enabled ? enableWindowsSystemVirtualMicRelay() : setWindowsVirtualMicRelay(false)))
    } catch (error) {
      console.error(LOG, 'The virtual microphone was not switched:', error)
      if (enabled) reportWindowsVirtualMicRelayFailure(error, status.value)
      if (!silent) toast.error(t('audioSource.virtualMicWinRelayFailed', { message: shellFailure(error) }))
      // The choice is stored only after the shell has answered, so a failed switch in either
      // direction leaves it as it was.
      return
    }
    // The relay call stops the relay again, without an error, if the service withdrew the route
    // meanwhile. That must not be stored or announced as switched on.
    if (enabled && isWindowsVirtualMicRemotelyDisabled()) return
    choice.store('windows-system', enabled)
    if (enabled) userConfig.setVirtualMicKeepLocalPlayback(true)
    if (!silent) tellSwitched(enabled)
  }

  return { status, isEnabled, isReady, fallback, isInstalling, isRebootPending, refresh, install, toggle }
}

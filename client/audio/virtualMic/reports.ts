/** What monitoring and analytics hear of the Windows virtual microphone. Nothing in here ever throws. */
import type { WindowsVirtualMicInstallResult, WindowsVirtualMicStatus } from '@shared/desktop/virtualMic'
import { trackAnalyticsEvent } from '@/core/analytics'
import { trackArmsCustomEvent } from '@/core/diagnostics'
import { describeCaptureError } from '../pcm/captureError'
import { classifyWindowsVirtualMicInstallError, classifyWindowsVirtualMicRelayError } from './errorCodes'
import type { WindowsVirtualMicFallback } from './status'

/**
 * Limits how many different relay codes are reported, not how many failures occur.
 */
const MAX_RELAY_CODES = 5

/**
 * Everything is optional, because an install can end before the shell has given a full result. The
 * report fills the gaps with null, false or a code derived from the message.
 */
export interface InstallDetails extends Partial<
  Pick<
    WindowsVirtualMicInstallResult,
    'message' | 'errorCode' | 'failureStage' | 'exitCode' | 'rebootRequired'
  >
> {
  durationMs?: number
}

/** What made the user open the tutorial for a cable of somebody else. */
export type TutorialSource = 'native_fallback' | 'manual_entry' | 'legacy_shell'

/**
 * Flattens the status into the fields that the install, fallback and relay events share. An
 * os_build of 0 or an empty arch is sent as null. The driver version passes only as 1 to 32 digits
 * and dots: "1.0.3" is kept, while "1.0-beta" becomes null.
 */
const describeWindowsVirtualMicStatus = (status: WindowsVirtualMicStatus) => ({
  support_reason: status.supportReason,
  os_build: status.osBuild || null,
  arch: status.arch || null,
  process_loopback_supported: status.processLoopbackSupported,
  driver_package_available: status.driverPackageAvailable,
  driver_package_version: status.driverPackageVersion,
  driver_installed: status.driverInstalled,
  driver_version: /^[\d.]{1,32}$/.test(status.driverVersion ?? '') ? status.driverVersion : null,
  device_started: status.deviceStarted,
  device_problem_code: status.deviceProblemCode ?? 0,
  interface_present: status.interfacePresent,
  relay_running: status.relayRunning,
})

/** Answers whether monitoring took the event: what it refuses may be told again. */
const send = (name: string, properties: Record<string, unknown>): boolean =>
  trackArmsCustomEvent(name, properties, { type: 'virtual_mic', group: 'desktop_virtual_mic' })

/**
 * Catches what the report throws while it runs. A report must stay synchronous, since a rejected
 * promise would slip past this.
 */
function guarded(report: () => void): void {
  try {
    report()
  } catch (error) {
    console.debug('[windowsVirtualMicTelemetry] report skipped:', error)
  }
}

/**
 * The two sets remember what has been told for as long as this instance lives, so a second
 * instance would report the same things again.
 */
export function createVirtualMicReports() {
  const toldFallbacks = new Set<string>()
  const toldRelayCodes = new Set<string>()

  return {
    reportWindowsVirtualMicInstallResult: (
      outcome: string,
      status: WindowsVirtualMicStatus,
      details: InstallDetails = {},
    ): void =>
      guarded(() => {
        const { message, errorCode, failureStage, exitCode, rebootRequired, durationMs } = details
        // Every other outcome gets an error code: the shell's own if it is not empty, otherwise
        // one derived from the message, which is unknown when there is no message.
        const hasFailed = outcome !== 'installed' && outcome !== 'cancelled'
        // A missing or non-finite exit code is sent as null and a fraction is cut off. A duration
        // of 0 is still sent as 0, because only undefined becomes null. A cancelled install has no
        // error code but may carry its failure stage.
        send('windows_virtual_mic_install_result', {
          ...describeWindowsVirtualMicStatus(status),
          outcome,
          error_code: hasFailed ? errorCode || classifyWindowsVirtualMicInstallError(message) : null,
          failure_stage: outcome === 'installed' ? null : (failureStage ?? null),
          exit_code: Number.isFinite(exitCode) ? Math.trunc(exitCode!) : null,
          reboot_required: rebootRequired === true,
          duration_ms: durationMs === undefined ? null : Math.round(durationMs),
        })
      }),

    reportWindowsVirtualMicFallback: (
      reason: WindowsVirtualMicFallback,
      status: WindowsVirtualMicStatus,
    ): void =>
      guarded(() => {
        // The same reason counts as new when the support reason or the problem code differs. A
        // driver-load-failed first seen without a problem code and later with code 39 is therefore
        // told twice.
        const key = [reason, status.supportReason, status.deviceProblemCode].join(':')
        if (toldFallbacks.has(key)) return
        const isTaken = send('windows_virtual_mic_fallback', {
          ...describeWindowsVirtualMicStatus(status),
          fallback_reason: reason,
        })
        // Remembered only once it has been taken, so a refused event is tried again at the next
        // call.
        if (isTaken) toldFallbacks.add(key)
      }),

    reportWindowsVirtualMicRelayFailure: (error: unknown, status: WindowsVirtualMicStatus | null): void =>
      guarded(() => {
        const code = classifyWindowsVirtualMicRelayError(describeCaptureError(error))
        // After five different codes have been taken, a sixth is dropped, as is a repeat of one
        // already told. Refused events do not count towards the five.
        if (toldRelayCodes.has(code) || toldRelayCodes.size >= MAX_RELAY_CODES) return
        // Spreading a null status adds nothing, so the event then carries the code alone.
        const isTaken = send('windows_virtual_mic_relay_failed', {
          ...(status && describeWindowsVirtualMicStatus(status)),
          error_code: code,
        })
        if (isTaken) toldRelayCodes.add(code)
      }),

    reportVirtualMicTutorialOpened: (
      source: TutorialSource,
      fallbackReason: WindowsVirtualMicFallback | null,
    ): void =>
      guarded(() => {
        // Nothing is remembered here: opening the tutorial three times makes three events.
        trackAnalyticsEvent('virtual_mic_tutorial_opened', {
          platform: 'windows',
          source,
          fallback_reason: fallbackReason,
        })
      }),
  }
}

/**
 * One instance serves the whole client, which makes the limits on repeats hold across all callers.
 * The functions do not use "this", so they can be taken out of the object.
 */
export const {
  reportWindowsVirtualMicInstallResult,
  reportWindowsVirtualMicFallback,
  reportWindowsVirtualMicRelayFailure,
  reportVirtualMicTutorialOpened,
} = createVirtualMicReports()

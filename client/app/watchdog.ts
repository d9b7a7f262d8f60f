/*
 * Times the start-up with one timer and a few module variables. The start arms the timer for 15
 * seconds, each mark replaces the last phase, and the stop disarms it. If the timer fires first,
 * one event goes out with the last phase and the page's circumstances. A `startedAt` of 0 means
 * that no watch is on, so marks before the start or after the stop change nothing.
 */
import { getCurrentRegion } from '@/core/region'
import { trackArmsCustomEvent } from '@/core/diagnostics'
import { getWebBuildVersion, getWebVersion, getWebVersionCode, isApp, isDesktop } from '@/core/platform'

const BOOT_TIMEOUT_MS = 15_000
const SCHEMA_VERSION = 1

export type BootPhase =
  | 'arms_initialized'
  | 'auth_coordination_unavailable'
  | 'ui_app_created'
  | 'ui_app_configured'
  | 'native_social_login_initializing'
  | 'ui_mount_started'
  | 'ui_root_mounted'
  | 'boot_failed'

let startedAt = 0
let lastPhase: BootPhase = 'arms_initialized'
let timer: ReturnType<typeof setTimeout> | undefined
let reported = false

/** Remembers how far the start-up got, and tells the monitoring once if it never arrives. */
export function startBootWatchdog(): void {
  clearTimeout(timer)
  startedAt = Date.now()
  lastPhase = 'arms_initialized'
  reported = false
  timer = setTimeout(reportBootTimeout, BOOT_TIMEOUT_MS)
}

export function markBootPhase(phase: BootPhase): void {
  // After a report the phase stays as it was sent.
  if (startedAt !== 0 && !reported) lastPhase = phase
}

export function stopBootWatchdog(): void {
  clearTimeout(timer)
  timer = undefined
  startedAt = 0
}

function runtime(): 'desktop' | 'mobile' | 'web' {
  if (isDesktop()) return 'desktop'
  return isApp() ? 'mobile' : 'web'
}

export function reportBootTimeout(): void {
  if (reported || startedAt === 0) return
  // Set before the sending, so a failed report is not repeated until the watch is started anew.
  reported = true
  timer = undefined
  // Collecting the properties is covered too, so that an error there cannot escape from the timer.
  try {
    const properties = {
      diagnostic_schema_version: SCHEMA_VERSION,
      last_phase: lastPhase,
      elapsed_ms: Date.now() - startedAt,
      region: getCurrentRegion(),
      runtime: runtime(),
      desktop_shell_version: isDesktop()
        ? new URLSearchParams(location.search).get('desktopShellVersion')
        : null,
      web_version: getWebVersion(),
      web_version_code: getWebVersionCode(),
      web_build_version: getWebBuildVersion(),
      is_online: navigator.onLine,
      visibility_state: document.visibilityState,
    }
    trackArmsCustomEvent('app_boot_timeout', properties, { type: 'boot_diagnostic', group: 'boot' })
  } catch (error) {
    console.debug('[BootDiagnostics] timeout report failed:', error)
  }
}

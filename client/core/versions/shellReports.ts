/** Every step of a silent shell update goes to monitoring, each at most once while the client runs. */
import type { ShellUpdateStatus } from '@shared/desktop/updates'
import type { AppUpdateInfo } from '../ui/dialogs'
import { trackArmsCustomEvent } from '../diagnostics/monitoring/monitoring'

/** The desktop shell around the page, as the last update check knew it. */
export const runningShell = { version: null as string | null, versionCode: null as number | null }

export const SHELL_UPDATE_EVENT = { type: 'shell_update', group: 'desktop_update' }

/**
 * Lives as long as the module, so a reloaded page may report the same step again.
 */
const sent = new Set<string>()

/**
 * Anything but 1 to 80 word characters, dots, colons or hyphens becomes 'unknown_error', which
 * keeps free text out of this field.
 */
function cleanErrorCode(code: string | null | undefined): string | null {
  const text = code?.trim()
  if (!text) return null
  return /^[\w.:-]{1,80}$/.test(text) ? text : 'unknown_error'
}

export function trackShellUpdateEvent(
  name: string,
  info: AppUpdateInfo,
  status?: ShellUpdateStatus | null,
  errorCode?: string | null,
): void {
  const error = cleanErrorCode(errorCode)
  // The error belongs to the key but the phase does not: a download that fails with ERR_TIMED_OUT
  // and later with HTTP_ERROR_503 is reported twice, a repeated ERR_TIMED_OUT once.
  const step = [name, info.platform, info.versionCode, error].join('|')
  if (sent.has(step)) return
  const wasSent = trackArmsCustomEvent(
    name,
    {
      platform: info.platform,
      distribution_channel: info.distributionChannel || 'unknown',
      desktop_update_delivery: info.desktopUpdateDelivery || 'unknown',
      target_version_code: info.versionCode,
      current_shell_version: runningShell.version,
      current_shell_version_code: runningShell.versionCode,
      current_package_version: status?.currentVersion ?? null,
      shell_channel: status?.channel ?? null,
      phase: status?.phase ?? null,
      is_force_update: info.isForceUpdate === true,
      error_code: error,
    },
    SHELL_UPDATE_EVENT,
  )
  // Only a report that monitoring accepted is remembered, so a refused one can go out at the next
  // call.
  if (wasSent) sent.add(step)
}

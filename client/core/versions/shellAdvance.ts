/*
 * Compares the shell's present version code with the one recorded at the download, and reports an
 * advance as a monitoring event. Only the direct channel is looked at; elsewhere the record is
 * left alone.
 */
import { trackArmsCustomEvent } from '../diagnostics/monitoring/monitoring'
import { readShellStatus, shellUpdater } from './shellBridge'
import { downloadedShellUpdate } from './shellRecords'
import { SHELL_UPDATE_EVENT } from './shellReports'

/** At a later start: did the shell really move on to the version that was downloaded? Never raises. */
export async function reconcileShellUpdateAdvance(
  platform: string,
  shellVersionCode: number | null,
): Promise<void> {
  const updater = platform === 'windows' || platform === 'mac' ? shellUpdater() : null
  const status = updater && (await readShellStatus(updater))
  if (status?.channel !== 'direct') return
  const marker = downloadedShellUpdate.read(platform)
  if (!marker) return downloadedShellUpdate.clear(platform)
  // Not moved on yet, so the record stays for a later call: with 120 recorded, 120 stops here and
  // 121 is reported.
  if (shellVersionCode === null || shellVersionCode <= marker.fromShellVersionCode) return
  const wasSent = trackArmsCustomEvent(
    'shell_update_version_advanced',
    {
      platform,
      shell_channel: status.channel,
      from_shell_version_code: marker.fromShellVersionCode,
      current_shell_version_code: shellVersionCode,
      target_version_code: marker.targetVersionCode,
      days_since_download: downloadedShellUpdate.daysSince(marker),
    },
    SHELL_UPDATE_EVENT,
  )
  // An event that wasn't sent keeps its record, so the next call can report it again.
  if (wasSent) downloadedShellUpdate.clear(platform)
}

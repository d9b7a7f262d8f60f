/** The desktop shell's own updater, as far as the running shell offers it. */
import type { ShellUpdateStatus } from '@shared/desktop/updates'
import type { ShellUpdateBridge } from '@shared/desktopApi'
import { desktopApi } from '../platform/desktop'
import { isNativeFeatureSupported } from '../platform/featureSupport'
import { NATIVE_FEATURE } from '../platform/nativeFeatures'

/** The updater, or null where the shell can't update itself. */
export function shellUpdater(): ShellUpdateBridge | null {
  const bridge = desktopApi()?.shellUpdate
  return bridge?.getStatus && isNativeFeatureSupported(NATIVE_FEATURE.DESKTOP_SHELL_AUTO_UPDATE)
    ? bridge
    : null
}

/** The updater's status, or null when there is no updater or it doesn't answer. */
export async function readShellStatus(
  updater: Pick<ShellUpdateBridge, 'getStatus'> | null | undefined,
): Promise<ShellUpdateStatus | null> {
  try {
    return (await updater?.getStatus?.()) ?? null
  } catch (error) {
    console.warn('[shell-update] the shell gave no update status', error)
    return null
  }
}

export const isShellAutoUpdateAvailable = (): boolean => shellUpdater() !== null

/** Percent of the running download; null while nothing is known of one. */
export function getShellUpdateProgressPercent(status?: ShellUpdateStatus | null): number | null {
  if (!status) return null
  if (typeof status.percent === 'number' && Number.isFinite(status.percent)) {
    return Math.min(100, Math.max(0, Math.round(status.percent)))
  }
  return status.phase === 'downloaded' ? 100 : null
}

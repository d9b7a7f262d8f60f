/** What an update dialog offers, and what its main button does. */
import type { AppUpdateInfo } from '@/core/versions'
import type { MessageKey } from '@/locales'

type Offer = Pick<AppUpdateInfo, 'platform' | 'isForceUpdate'>

/**
 * An offer for one of these is worded as an update whether forced or not; any other platform but
 * web needs the force for that.
 */
const INSTALLED_PLATFORMS = ['ios', 'android', 'windows', 'mac', 'mobile']

export interface UpdateDialogButtons {
  showCancel: boolean
  confirmTextKey: MessageKey
}

/**
 * For 'other' with force there is no Cancel and the text is `update.confirmUpdate`; without force,
 * or for null, there is Cancel and `common.confirm`.
 */
export function getUpdateDialogButtons(info: Offer | null): UpdateDialogButtons {
  // A new web build already runs: its dialog only tells what is new.
  if (info?.platform === 'web') return { showCancel: false, confirmTextKey: 'common.confirm' }
  const isForced = info?.isForceUpdate === true
  const installs = isForced || INSTALLED_PLATFORMS.includes(info?.platform ?? '')
  return { showCancel: !isForced, confirmTextKey: installs ? 'update.confirmUpdate' : 'common.confirm' }
}

/**
 * Web can be closed even when forced, although it shows no Cancel.
 */
export const canCloseUpdateDialog = (info: Offer | null): boolean =>
  info?.platform === 'web' || !info?.isForceUpdate

export interface DesktopUpdateFacts {
  isDesktopShellUpdate: boolean
  isSilentDelivery: boolean
  capabilityEnabled: boolean
  statusSupported: boolean
  updateReady: boolean
}

export type DesktopUpdateAction = 'close' | 'open_fallback' | 'install_ready' | 'start_update'

export function decideDesktopUpdateAction(facts: DesktopUpdateFacts): DesktopUpdateAction {
  if (!facts.isDesktopShellUpdate) return 'close'
  // A single missing condition rules out the updater, so `updateReady` is not even looked at.
  if (!facts.isSilentDelivery || !facts.capabilityEnabled || !facts.statusSupported) return 'open_fallback'
  return facts.updateReady ? 'install_ready' : 'start_update'
}

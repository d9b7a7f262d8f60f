/** An update that may wait is offered once in each tab. */
import type { AppUpdateInfo } from '../ui/dialogs'
import {
  buildUpdateDialogKey,
  isUpdatePlatform,
  markUpdateDialogShown,
  wasUpdateDialogShown,
} from '../platform/marks'

const offerKey = ({ platform, versionCode, publishTime }: AppUpdateInfo): string =>
  buildUpdateDialogKey(platform, { versionCode, publishTime: publishTime ?? '' })

/**
 * Both functions below ask this first, so a forced update is neither marked nor reported as
 * offered, however often it comes.
 */
const mayWait = (info: AppUpdateInfo): boolean => !info.isForceUpdate && isUpdatePlatform(info.platform)

export const wasOffered = (info: AppUpdateInfo): boolean =>
  mayWait(info) && wasUpdateDialogShown(offerKey(info))

/**
 * Must build the same key as wasOffered, or the mark would not be found again.
 */
export function markOffered(info: AppUpdateInfo): void {
  if (mayWait(info)) markUpdateDialogShown(offerKey(info))
}

import { isHarnessMode, readLocalText, writeLocalMark } from '@/core/platform'
import { useVersionStore } from '@/core/versions'

export const REGION_ANSWERED_KEY = 'first_time_select_server_region_dialog_shown'

/** Apps from Google Play always use the global service, and never offer another. */
export const isRegionFixed = (): boolean => useVersionStore().appPlatform === 'google'

/** The region is asked for once on a device, before the first sign-in. */
export const isRegionQuestionDue = (): boolean =>
  !isHarnessMode() && !isRegionFixed() && !readLocalText(REGION_ANSWERED_KEY)

export const markRegionQuestionAnswered = (): void => void writeLocalMark(REGION_ANSWERED_KEY, '1')

/** Records that the shared dialogs show; the `ui` store holds them beside the dialogs' flags. */
import type { UpdatePlatform } from '@/core/platform'

/** A web bundle that the phone shell has downloaded. */
export interface LiveUpdateBundle {
  id: string
  version?: string
}

/** The service's answer to an update check. */
export interface AppUpdateInfo {
  platform: UpdatePlatform | 'web'
  versionCode: number
  versionName?: string
  publishTime?: string | number | null
  isForceUpdate?: boolean
  downloadUrl?: string | null
  desktopUpdateDelivery?: 'silent_download' | 'manual' | null
  distributionChannel?: string | null
  updateContent?: string | null
  updateDetail?: string | null
  updateImageUrl?: string | null
  /** Added here: the downloaded bundle of a forced `mobile` update. */
  capUpdateBundle?: LiveUpdateBundle
  /** Added here: the shell holds the package, the dialog may offer to install it at once. */
  shellUpdateReady?: boolean
}

/** A question whose answer is confirm (resolve), or cancel or close (reject with that word). */
export interface PendingConfirmation {
  resolve: () => void
  reject: (answer: 'cancel' | 'close') => void
}

export interface SwitchEnterpriseInfo {
  enterpriseName: string
  enterpriseId: string | number
}

/** Records that the shared dialogs show; the `ui` store holds them beside the dialogs' flags. */
import type { OfferedUpdate } from '@shared/service/product'

/** A web bundle that the phone shell has downloaded. */
export interface LiveUpdateBundle {
  id: string
  version?: string
}

/** The service's answer to an update check. */
export interface AppUpdateInfo extends OfferedUpdate {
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

/*
 * Asks the service which update is due, with loading sign and error message switched off because
 * the check runs without anybody having asked for it.
 */
import type { BodyOf } from '@shared/service/contract'
import { checkUpdate } from '@shared/service/product'
import { callService } from '../http/callService'
import type { AppUpdateInfo } from '../ui/dialogs'

export type UpdateQuery = BodyOf<typeof checkUpdate>

export const appVersionApi = {
  /** The update that is due, or null. */
  checkUpdate: (query: UpdateQuery): Promise<AppUpdateInfo | null> =>
    callService(checkUpdate, { body: query }, { showLoading: false, showError: false }),
}

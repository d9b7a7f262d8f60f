/** Records of presentations that were shared with the user. Callers report failures themselves. */
import * as calls from '@shared/service/records'
import { callService } from '@/core/http'

const SILENT = { showError: false }
/** Where shared records lie, whichever workspace the client is in. */
const IN_PERSONAL_SPACE = { accountContextSnapshot: null }

export const sharedRecordApi = {
  getSharedRecords: (page = 1, size = 20) =>
    callService(calls.getSharedRecords, { query: { page, size } }, SILENT),
  getSharedRecord: (grantId: number, targetLang?: string) =>
    callService(
      calls.getSharedRecord,
      { path: { grantId }, query: { targetLang } },
      { ...SILENT, ...IN_PERSONAL_SPACE },
    ),
  renameSharedRecord: (grantId: number, body: { name: string; useCustomName: boolean }) =>
    callService(calls.renameSharedRecord, { path: { grantId }, body }, SILENT),
  deleteSharedRecord: (grantId: number) =>
    callService(calls.deleteSharedRecord, { path: { grantId } }, SILENT),
}

/** The calls that only an open record makes. */
import * as calls from '@shared/service/recordDetail'
import type { TaskExportRequest } from '@shared/service/records'
import { callService } from '@/core/http'

/**
 * Spread into a new object where a call needs further options, so this shared one is not changed
 * here.
 */
const SILENT = { showError: false }
/**
 * Three minutes, used by `generateHostSummary` alone; the other calls here set no timeout of their
 * own.
 */
const SUMMARY_TIMEOUT_MS = 180_000

export const transTaskSpeakerProfileApi = {
  getByTaskId: (id: number) => callService(calls.getSpeakerProfiles, { path: { id } }),
  save: (body: calls.TaskSpeakerProfile) => callService(calls.saveSpeakerProfile, { body }),
  // The array itself is the body, not a field of an object.
  batchSave: (body: calls.TaskSpeakerProfile[]) => callService(calls.saveSpeakerProfiles, { body }),
  deleteByTaskId: (id: number) => callService(calls.deleteSpeakerProfiles, { path: { id } }),
}

/** Records of presentations, for their host and for those they are shared with. Callers report failures. */
export const presentationRecordApi = {
  // Calls for a shared record take its `grantId` and those for the host take `id`. Both are plain
  // numbers, so the compiler won't notice a mix-up.
  getSharedRecordAnalysis: (grantId: number, tgtLang: string) =>
    callService(calls.getSharedRecordAnalysis, { path: { grantId }, query: { tgtLang } }, SILENT),
  getSharedRecordAnalysisLanguages: (grantId: number) =>
    callService(calls.getSharedRecordAnalysisLanguages, { path: { grantId } }, SILENT),
  exportSharedRecord: (grantId: number, body: TaskExportRequest, signal?: AbortSignal) =>
    callService(calls.exportSharedRecord, { path: { grantId }, body }, { ...SILENT, signal }),
  generateHostSummary: (id: number, lang: string) =>
    callService(
      calls.generateHostSummary,
      { path: { id, lang } },
      { ...SILENT, timeout: SUMMARY_TIMEOUT_MS },
    ),
  getHostRecordSharing: (id: number) => callService(calls.getHostRecordSharing, { path: { id } }, SILENT),
  // `enabled` is the state wanted, not a request to flip it.
  updateHostRecordSharing: (id: number, enabled: boolean) =>
    callService(calls.updateHostRecordSharing, { path: { id }, body: { enabled } }, SILENT),
}

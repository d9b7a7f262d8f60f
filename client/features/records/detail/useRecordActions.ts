/** What can be done with a record of either kind, as far as its capabilities allow. */
import type { TaskExportRequest } from '@shared/service/records'
import { transTaskApi } from '../api/transTaskApi'
import { type RecordDetail, SPEECH_SHARE_SCENARIO } from '../stores/recordDetail'
import { useSharedRecordStore } from '../stores/sharedRecordStore'
import { presentationRecordApi } from './detailApi'

/**
 * `grantId` decides the kind: undefined means an own record, addressed by its task id, and any
 * number a shared one, addressed by the grant. The test is against undefined, so 0 would count as
 * a grant.
 */
export function useRecordActions() {
  const sharedRecords = useSharedRecordStore()
  // Goes through the store rather than the API. It gets only an id and has no capabilities to look
  // at; `remove` checks them before it calls this.
  const removeSharedRecord = (grantId: number) => sharedRecords.removeRecord(grantId)

  return {
    removeSharedRecord,

    // Being `async`, it turns the refusal into a rejected promise, so callers handle it like a
    // failed request.
    async remove({ capabilities, taskId, grantId }: RecordDetail) {
      if (!capabilities.canDelete) throw new Error('Delete is not allowed')
      return grantId === undefined ? transTaskApi.delete(taskId) : removeSharedRecord(grantId)
    },

    async exportRecord(
      { capabilities, taskId, grantId }: RecordDetail,
      request: TaskExportRequest,
      { signal }: { signal?: AbortSignal } = {},
    ) {
      if (!capabilities.canExport) throw new Error('Export is not allowed')
      return grantId === undefined
        ? transTaskApi.exportTask(taskId, request, signal)
        : presentationRecordApi.exportSharedRecord(grantId, request, signal)
    },

    // An own record, or one whose summary may not be seen, gives an empty list without a request.
    async listSummaryLanguages({ capabilities, grantId }: RecordDetail) {
      if (grantId === undefined || !capabilities.canViewSummary) return []
      return presentationRecordApi.getSharedRecordAnalysisLanguages(grantId)
    },

    // Checks no capability, unlike the methods around it; it only chooses the service by the kind
    // of record.
    loadSummary: ({ taskId, grantId }: RecordDetail, language: string) =>
      grantId === undefined
        ? transTaskApi.getAnalysisByTaskId(taskId, language)
        : presentationRecordApi.getSharedRecordAnalysis(grantId, language),

    /** Only for presentations; other summaries are written over the summary socket. */
    async generateSummary({ capabilities, scenarioCode, taskId }: RecordDetail, language: string) {
      // Checked before the scenario, so a record without the capability is refused even where the
      // answer would be null. Null means that nothing was requested here.
      if (!capabilities.canGenerateSummary) throw new Error('Summary generation is not allowed')
      if (scenarioCode !== SPEECH_SHARE_SCENARIO) return null
      return presentationRecordApi.generateHostSummary(taskId, language)
    },
  }
}

export type RecordActions = ReturnType<typeof useRecordActions>

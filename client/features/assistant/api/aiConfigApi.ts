/** The AI assistant's settings of the account: its switch, its context and its keywords. */
import * as calls from '@shared/service/assistant'
import type { AiConfigChanges, AiConfigRecord, KeywordEntry } from '@shared/service/assistant'
import { callService, type ServiceCallOptions } from '@/core/http'

export type { AiConfigRecord, KeywordEntry }

export const aiConfigApi = {
  getUserAiConfig: (how?: ServiceCallOptions) => callService(calls.getAiConfig, {}, how),
  saveUserAiConfig: async (settings: Partial<AiConfigRecord>): Promise<boolean> =>
    (await callService(calls.saveAiConfig, { body: settings })) !== false,
  patch: (changes: AiConfigChanges) => callService(calls.changeAiConfig, { body: changes }),
  add: (entries: readonly KeywordEntry[]) => callService(calls.addKeywords, { body: { entries } }),
  edit: (
    originalHotWord: string,
    changes: Partial<KeywordEntry>,
    taskId?: string | number,
    eventId?: string,
  ) => callService(calls.editKeyword, { body: { originalHotWord, ...changes, taskId, eventId } }),
  remove: (originalHotWord: string) => callService(calls.removeKeyword, { body: { originalHotWord } }),
  /** Confirms a keyword that was found during a task, or takes it back. */
  finish: (taskId: string | number, eventId: string, undo = false) =>
    callService(undo ? calls.undoLearnedKeyword : calls.keepLearnedKeyword, {
      path: { id: eventId },
      body: { taskId },
    }),
  /** An organisation's knowledge base. It is read in the background, so a failure shows nothing. */
  getEnterpriseAiConfig: (enterpriseId: string | number, accountId: string | number) =>
    callService(
      calls.getEnterpriseAiConfig,
      { query: { enterpriseId } },
      { auxiliaryRequest: true, accountContextSnapshot: accountId, showError: false, showLoading: false },
    ),
}

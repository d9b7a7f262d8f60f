/** The AI assistant's settings of the account: its switch, its context and its keywords. */
import { request } from '@/core/http'

export interface KeywordEntry {
  readonly hotWord: string
  readonly targetWord?: string
  /** `auto`: learned while a task ran. */
  readonly source?: 'manual' | 'auto'
}

export interface AiConfigRecord {
  readonly isActivated: boolean
  /** All entries as one text, separated by commas. */
  readonly keywords: string
  readonly keywordEntries?: readonly KeywordEntry[]
  readonly keywordLearningEnabled?: boolean
  readonly context: string
  /** Only in answers that concern a keyword found during a task. */
  readonly assistantState?: unknown
}

export type AiConfigChanges = Partial<
  Pick<AiConfigRecord, 'isActivated' | 'context' | 'keywordLearningEnabled'>
>

const CONFIG = '/user/ai-config'
const KEYWORDS = `${CONFIG}/keywords`

export const aiConfigApi = {
  getUserAiConfig: () => request.get<AiConfigRecord>(CONFIG),
  saveUserAiConfig: async (settings: Partial<AiConfigRecord>): Promise<boolean> =>
    (await request.post(CONFIG, settings)) !== false,
  patch: (changes: AiConfigChanges) => request.patch<AiConfigRecord>(CONFIG, changes),
  add: (entries: readonly KeywordEntry[]) => request.post<AiConfigRecord>(KEYWORDS, { entries }),
  edit: (
    originalHotWord: string,
    changes: Partial<KeywordEntry>,
    taskId?: string | number,
    eventId?: string,
  ) => request.put<AiConfigRecord>(KEYWORDS, { originalHotWord, ...changes, taskId, eventId }),
  remove: (originalHotWord: string) =>
    request.delete<AiConfigRecord>(KEYWORDS, { data: { originalHotWord } }),
  /** Confirms a keyword that was found during a task, or takes it back. */
  finish: (taskId: string | number, eventId: string, undo = false) =>
    request.post<AiConfigRecord>(
      `${CONFIG}/keyword-events/${encodeURIComponent(eventId)}/${undo ? 'undo' : 'complete'}`,
      { taskId },
    ),
}

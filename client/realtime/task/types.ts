/** What the live task and the service tell each other, and what the rest of the client reads of it. */
export type { StopTaskOptions } from '@shared/service/task'

/** The service's number of a task, which it may write as a text: compare it with `isSameId`. */
export type TaskId = number | string

export type KeywordResumeMode = 'refresh' | 'preserve'

export type KnowledgeBaseType = 'personal' | 'enterprise' | 'merged'

/** What the AI assistant knows, sent with `start` and `resume`. */
export interface AiContextData {
  knowledgeBaseType?: KnowledgeBaseType
  keywords?: string
  context?: string
}

export interface StartTaskOptions {
  /** The user has confirmed the start in several languages. */
  skipMultiTargetConfirm?: boolean
}

export interface PauseTaskOptions {
  reason?: string
  properties?: Record<string, unknown>
}

/** How a resume is observed: the user's own, or one that the client makes by itself. */
export type ResumeOperation = 'task_resume' | 'automatic_resume'

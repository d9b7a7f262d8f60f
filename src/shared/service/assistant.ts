/** The AI assistant's settings of an account: its switch, its context and its keywords. */
import * as v from 'valibot'
import { anything, defineCall, id, list, object, optional } from './contract'

const keywordEntry = object({
  hotWord: v.string(),
  targetWord: optional(v.string()),
  /** `auto`: learned while a task ran. */
  source: optional(v.picklist(['manual', 'auto'])),
})
export type KeywordEntry = v.InferOutput<typeof keywordEntry>

const learnedKeyword = object({
  eventId: v.string(),
  status: v.picklist(['pending', 'kept', 'undone', 'edited']),
  keyword: keywordEntry,
  originalHotWord: optional(v.string()),
})
export type LearnedKeyword = v.InferOutput<typeof learnedKeyword>
export type KeywordEventStatus = LearnedKeyword['status']

/** Times are the service's: only their difference means something to the client. */
const taskMoment = { taskId: id, serverNow: optional(v.number(), 0), nextAppliedAt: optional(v.number(), 0) }

/** Where the learning of keywords stands in one task. */
export const keywordAssistantSnapshot = object({
  ...taskMoment,
  /** Only in `keyword_assistant_ready`. */
  clientConnectionId: optional(v.string()),
  learningAvailable: optional(v.boolean(), false),
  addedEvent: optional(learnedKeyword),
})
export type KeywordAssistantSnapshot = v.InferOutput<typeof keywordAssistantSnapshot>

export const keywordAddedEvent = object({ taskId: id, assistantState: optional(keywordAssistantSnapshot) })
export type KeywordAddedEvent = v.InferOutput<typeof keywordAddedEvent>

export const keywordAppliedEvent = object({ ...taskMoment, eventId: optional(v.string()) })
export type KeywordAppliedEvent = v.InferOutput<typeof keywordAppliedEvent>

const aiConfig = object({
  isActivated: optional(v.boolean(), false),
  /** All entries as one text, separated by commas. */
  keywords: optional(v.string(), ''),
  keywordEntries: optional(list(keywordEntry)),
  keywordLearningEnabled: optional(v.boolean()),
  context: optional(v.string(), ''),
  /** Only in answers that concern a keyword found during a task. */
  assistantState: optional(keywordAssistantSnapshot),
})
export type AiConfigRecord = v.InferOutput<typeof aiConfig>

const changeableFields = {
  isActivated: optional(v.boolean()),
  context: optional(v.string()),
  keywordLearningEnabled: optional(v.boolean()),
}

export const getAiConfig = defineCall('GET /user/ai-config', { answer: aiConfig })

export const saveAiConfig = defineCall('POST /user/ai-config', {
  body: object({ ...changeableFields, keywords: optional(v.string()) }),
  /** Only `false` says that it wasn't saved. */
  answer: anything,
})

export const changeAiConfig = defineCall('PATCH /user/ai-config', {
  body: object(changeableFields),
  answer: aiConfig,
})
export type AiConfigChanges = v.InferOutput<typeof changeAiConfig.body>

export const addKeywords = defineCall('POST /user/ai-config/keywords', {
  body: object({ entries: list(keywordEntry) }),
  answer: aiConfig,
})

export const editKeyword = defineCall('PUT /user/ai-config/keywords', {
  body: object({
    originalHotWord: v.string(),
    hotWord: optional(v.string()),
    targetWord: optional(v.string()),
    /** Both only for a keyword that was found during a task. */
    taskId: optional(id),
    eventId: optional(v.string()),
  }),
  answer: aiConfig,
})

export const removeKeyword = defineCall('DELETE /user/ai-config/keywords', {
  body: object({ originalHotWord: v.string() }),
  answer: aiConfig,
})

const verdict = { body: object({ taskId: id }), answer: aiConfig }
export const keepLearnedKeyword = defineCall('POST /user/ai-config/keyword-events/{id}/complete', verdict)
export const undoLearnedKeyword = defineCall('POST /user/ai-config/keyword-events/{id}/undo', verdict)

export const getEnterpriseAiConfig = defineCall('GET /enterprise/ai-config', {
  query: object({ enterpriseId: id }),
  answer: optional(object({ keywords: optional(v.string(), ''), context: optional(v.string(), '') }), {}),
})

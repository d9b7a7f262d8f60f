/** The records library: stored tasks, their folders, and the records that presenters shared. */
import * as v from 'valibot'
import { anything, defineCall, file, id, list, nullish, object, optional } from './contract'
import { storedParagraphs } from './storedParagraphs'

export type { TransTaskParagraph } from './storedParagraphs'

/**
 * These shorthands have no default: a missing field stays undefined. For `flag` that keeps "not
 * said" apart from false.
 */
const text = optional(v.string())
const number = optional(v.number())
const flag = optional(v.boolean())
const languages = optional(list(v.string()))
/**
 * The order of the steps matters: the id is turned into a number first and checked after. "42"
 * gives 42; "abc" gives NaN and fails as no safe integer; "0" fails the minimum;
 * "9007199254740993" would be rounded to a neighbouring id, and fails because the result is beyond
 * the safe range.
 */
const recordId = v.pipe(id, v.transform(Number), v.safeInteger(), v.minValue(1))
/**
 * A plain `v.array`, so one element that is not a number fails the whole array.
 */
const recordIds = v.array(v.number())
/** ms since the epoch, or a text that holds them or a date. */
const time = optional(v.union([v.number(), v.string()]))
const chineseScript = optional(v.picklist(['simplified', 'traditional']))

/**
 * Spread into both the user's own tasks and the shared records, so a field added or changed here
 * changes both.
 */
const recordFields = {
  name: text,
  /** Whether `name` is the title; otherwise the record goes by its start time. */
  useCustomName: flag,
  /** Seconds. */
  creditTime: number,
  startTime: number,
  endTime: number,
  createTime: time,
  targetLangList: languages,
  scenarioCode: text,
  chineseScript,
  diarizationEnabled: flag,
  paragraphList: optional(storedParagraphs),
  multiTargetParagraphList: optional(storedParagraphs),
}

/** Lists leave out the paragraphs; `getTask` answers with them. */
export const transTask = object({
  ...recordFields,
  id: recordId,
  userId: number,
  status: number,
  updateTime: time,
  folderId: nullish(v.number()),
  starred: flag,
  speechShareMode: flag,
  modeCode: text,
  localMultiTargetMode: flag,
  detailEditable: flag,
  storageSource: text,
})
export type TransTask = v.InferOutput<typeof transTask>

/**
 * An absent list reads as no records, which suits the lists for display. `getRecordingMetadata`
 * must not use it, since there a gap has consequences.
 */
const tasks = optional(list(transTask), [])
const pageQuery = { page: v.number(), size: v.number() }
/**
 * Plain fields and not a schema, so that they can be spread into different page answers. Without
 * numbers both are 0, so a test such as `current < pages` finds no further page.
 */
const pageNumbers = { current: optional(v.number(), 0), pages: optional(v.number(), 0) }
const taskPage = object({ records: tasks, ...pageNumbers })
export type TransTaskPageResult = v.InferOutput<typeof taskPage>

/** The records that are in no folder. */
export const getTaskPage = defineCall('GET /trans_task/page', { query: object(pageQuery), answer: taskPage })

/**
 * Answers with the same page shape as `getTaskPage`, so both can be paged by the same code.
 */
export const searchTasks = defineCall('GET /trans_task/search', {
  query: object({ ...pageQuery, keyword: v.string() }),
  answer: taskPage,
})

export const getRecentTasks = defineCall('GET /trans_task/recent', {
  query: object({ limit: number }),
  answer: tasks,
})

/**
 * The folder id must be a number; records outside any folder come from `getTaskPage` instead.
 */
export const getFolderTasks = defineCall('GET /trans_task/list_by_folder', {
  query: object({ folderId: v.number() }),
  answer: tasks,
})

export const getStarredTasks = defineCall('GET /trans_task/list_starred', { answer: tasks })

/**
 * A small part of a task, without paragraphs. `autoTitleEnabled` may be undefined, which is not
 * the false that rules out an automatic title.
 */
export const getTaskTitleStatus = defineCall('GET /trans_task/{id}/title_status', {
  answer: object({
    id: recordId,
    name: text,
    useCustomName: flag,
    /** False when no automatic title will come. */
    autoTitleEnabled: flag,
    endTime: number,
    updateTime: time,
    status: number,
  }),
})
export type TaskTitleStatus = v.InferOutput<typeof getTaskTitleStatus.answer>

/**
 * Both answer fields are required, so `{}` fails and does not pass for "nothing missing".
 */
export const getRecordingMetadata = defineCall('POST /trans_task/recording_metadata', {
  body: object({ ids: recordIds }),
  /** The client deletes the sound of every missing id, so an answer of another shape fails whole. */
  answer: object({ tasks: v.array(transTask), missingIds: recordIds }),
})
export type RecordingMetadataResult = v.InferOutput<typeof getRecordingMetadata.answer>

/**
 * Null stands for no folder. The key itself is still required, so a move has to name its
 * destination, even when that is null.
 */
const folderId = v.nullable(v.number())

export const renameTask = defineCall('PUT /trans_task/{id}/rename', {
  body: object({ name: v.string() }),
  answer: anything,
})

export const starTask = defineCall('PUT /trans_task/{id}/star', {
  body: object({ starred: v.boolean() }),
  answer: anything,
})

/**
 * One `starred` value applies to all the ids, so starring some and unstarring others takes two
 * calls.
 */
export const starTasks = defineCall('PUT /trans_task/batch/star', {
  body: object({ ids: recordIds, starred: v.boolean() }),
  answer: anything,
})

export const moveTask = defineCall('PUT /trans_task/{id}/move', {
  body: object({ folderId }),
  answer: anything,
})

export const moveTasks = defineCall('PUT /trans_task/batch/move', {
  body: object({ ids: recordIds, folderId }),
  answer: anything,
})

/** Only the answer `true` confirms a deletion. */
export const deleteTask = defineCall('DELETE /trans_task/{id}', { answer: anything })

/**
 * The schema accepts any answer, so a call that parses does not by itself prove that the records
 * are gone.
 */
export const deleteTasks = defineCall('DELETE /trans_task/batch', {
  body: object({ ids: recordIds }),
  answer: anything,
})

/**
 * Every field may be left out. For `folderId`, null and absent are different inputs, so don't turn
 * one into the other.
 */
export const updateTask = defineCall('PUT /trans_task/{id}', {
  body: object({ name: text, starred: flag, folderId: nullish(v.number()) }),
  answer: anything,
})

/**
 * Alias and colour stay undefined when not given, unlike in `TaskSpeakerProfile`, where they
 * become ''.
 */
const speakerProfileEdit = object({ speakerId: v.string(), alias: text, color: text })
export type SpeakerProfileEdit = v.InferOutput<typeof speakerProfileEdit>

/**
 * `paragraphOrder` is required while `paragraphId` is not, so the order is the one key that an
 * edit is sure to carry.
 */
const paragraphEdit = object({
  paragraphId: number,
  paragraphOrder: v.number(),
  sourceText: text,
  targetText: text,
  speakerId: text,
})
export type ParagraphEdit = v.InferOutput<typeof paragraphEdit>

/**
 * Names its language, for records with several targets: a new Japanese text for paragraph 3 is `{
 * paragraphOrder: 3, targetLang: 'ja', targetText: '...' }`.
 */
const targetEdit = object({ paragraphOrder: v.number(), targetLang: v.string(), targetText: v.string() })
export type TargetEdit = v.InferOutput<typeof targetEdit>

/**
 * `mergeToSpeakerId` goes in the same body as alias and colour, with the speaker being changed in
 * the path. The answer is a whole task, so the caller can replace its copy with it.
 */
export const updateDetailSpeaker = defineCall('PATCH /trans_task/{id}/detail/speaker/{speakerId}', {
  body: object({ alias: text, color: text, mergeToSpeakerId: text }),
  answer: transTask,
})

export const updateDetailParagraphSpeaker = defineCall(
  'PATCH /trans_task/{id}/detail/paragraph/{paragraphOrder}/speaker',
  { body: object({ speakerId: v.string() }), answer: transTask },
)

/**
 * All four arrays are required, so a group without changes is sent as [] and not left out.
 */
export const confirmParagraphEdits = defineCall('POST /trans_task/{id}/paragraph/confirm', {
  body: object({
    paragraphEdits: v.array(paragraphEdit),
    /** Always empty. */
    sourceEdits: v.array(anything),
    targetEdits: v.array(targetEdit),
    speakerProfileEdits: v.array(speakerProfileEdit),
  }),
  answer: transTask,
})
export type ParagraphEdits = v.InferOutput<typeof confirmParagraphEdits.body>

/**
 * Takes the same speaker edits as `confirmParagraphEdits`, but promises no task in return, so the
 * caller cannot refresh its copy from the answer.
 */
export const confirmSpeakerEdits = defineCall('POST /trans_task/{id}/speaker/confirm', {
  body: object({ speakerProfileEdits: v.array(speakerProfileEdit) }),
  answer: anything,
})

/**
 * Also the body of `exportSharedRecord`, so a change here affects both exports. Only `content` and
 * `format` are required.
 */
export const exportRequest = object({
  content: v.picklist(['original', 'summary', 'original_summary']),
  format: v.picklist(['md', 'docx', 'pdf']),
  includeOriginal: flag,
  targetLangs: languages,
  summaryLang: text,
  summaryOnlyCurrentLang: flag,
})
export type TaskExportRequest = v.InferOutput<typeof exportRequest>

export const exportTask = defineCall('POST /trans_task/{id}/export', { body: exportRequest, answer: file })

/** `aiStatus` is 1 while the summary is being written. */
export const taskAnalysis = object({ id: number, aiStatus: number, aiResult: text })
export type TaskAnalysis = v.InferOutput<typeof taskAnalysis>

/**
 * Null or absent when there is no analysis; there is no default object to read `aiStatus` from.
 */
export const getAnalysisByLanguage = defineCall('GET /trans_task_analysis/getByLang', {
  query: object({ taskId: v.number(), tgtLang: v.string() }),
  answer: nullish(taskAnalysis),
})

export const getAnalysis = defineCall('GET /trans_task_analysis/{id}', { answer: nullish(taskAnalysis) })

/** `icon` is a glyph's key and a colour: "pillar|#51C0FF". */
const folder = object({ id: recordId, name: optional(v.string(), ''), icon: optional(v.string(), '') })
export type TaskFolder = v.InferOutput<typeof folder>

/**
 * Both fields are required for an update too, so changing only the name means sending the current
 * icon again.
 */
const folderFields = object({ name: v.string(), icon: v.string() })
export type FolderFields = v.InferOutput<typeof folderFields>

export const getFolders = defineCall('GET /trans_task_folder/list', { answer: optional(list(folder), []) })
/**
 * The new folder's id comes from this answer; `updateFolder` gives no such shape back.
 */
export const createFolder = defineCall('POST /trans_task_folder', { body: folderFields, answer: folder })
export const updateFolder = defineCall('PUT /trans_task_folder/{id}', {
  body: folderFields,
  answer: anything,
})
export const deleteFolder = defineCall('DELETE /trans_task_folder/{id}', { answer: anything })

const capabilities = object({
  canRename: flag,
  canDelete: flag,
  canExport: flag,
  canReport: flag,
  canEditContent: flag,
  canEditSpeakers: flag,
  canViewSummary: flag,
  canGenerateSummary: flag,
})
/**
 * `Required` makes every flag a must, while parsing leaves missing ones undefined. Whoever builds
 * this type has to fill the gaps first.
 */
export type RecordCapabilities = Required<v.InferOutput<typeof capabilities>>

/**
 * Kept apart from `grantId` because the rename answer uses these fields without it. `sourceTaskId`
 * is not the id that the shared record calls take; those go by `grantId`.
 */
const sharedFields = {
  ...recordFields,
  /** The presenter's task. */
  sourceTaskId: number,
  targetLang: text,
  summaryLangList: languages,
  capabilities: optional(capabilities),
}
const sharedRecord = object({ ...sharedFields, grantId: recordId })
export type SharedRecord = v.InferOutput<typeof sharedRecord>

/**
 * `{}` is a valid page: no records, `current` and `pages` 0, and `total` undefined, since it has
 * no default.
 */
export const getSharedRecords = defineCall('GET /speech_share/records/page', {
  query: object(pageQuery),
  answer: optional(object({ records: optional(list(sharedRecord), []), total: number, ...pageNumbers }), {}),
})

export const getSharedRecord = defineCall('GET /speech_share/records/{grantId}', {
  query: object({ targetLang: text }),
  answer: sharedRecord,
})

/**
 * The answer carries no `grantId` and may be empty, so the caller must hold on to the id it called
 * with. Unlike `renameTask`, the body must also say whether the name is the title.
 */
export const renameSharedRecord = defineCall('PUT /speech_share/records/{grantId}/rename', {
  body: object({ name: v.string(), useCustomName: v.boolean() }),
  answer: optional(object(sharedFields), {}),
})

export const deleteSharedRecord = defineCall('DELETE /speech_share/records/{grantId}', { answer: anything })

/** One record, owned or shared, in the one shape that the detail view works on. */
import type { RecordCapabilities, SharedRecord, TransTask, TransTaskParagraph } from '@shared/service/records'
import type { ChineseScript } from '@shared/service/task'
import { TransTaskStatus } from '@/realtime/speakers'
import { parseRecordTime } from './recordTime'
import { ownedLocator, type RecordLocator, type RecordTitleState, sharedLocator } from './titles'

export const SPEECH_SHARE_SCENARIO = 'speech_share'

/**
 * Source paragraphs and their translations, joined by paragraphOrder.
 */
interface Transcript {
  paragraphList: TransTaskParagraph[]
  multiTargetParagraphList: TransTaskParagraph[]
}

interface DetailFields extends Transcript {
  /** Of a shared record: the presenter's task. */
  taskId: number
  chineseScript?: ChineseScript
  scenarioCode?: string
  title: string
  useCustomName: boolean
  /**
   * Milliseconds since the epoch; the start time where the service gave none that can be read.
   */
  createTime: number
  /** Seconds. */
  creditTime: number
  startTime: number
  endTime: number
  targetLangList: string[]
  /**
   * Empty for an owned task; only a shared record brings its own list.
   */
  summaryLangList: string[]
  diarizationEnabled: boolean
  capabilities: RecordCapabilities
}

/**
 * accessType decides which of the two fields is there. The other is declared as undefined, so it
 * can be read without first checking the type.
 */
export type RecordDetail = DetailFields &
  (
    | { accessType: 'owned_task'; ownedTask: TransTask; grantId?: undefined }
    | { accessType: 'shared_record'; grantId: number; ownedTask?: undefined }
  )

/**
 * The starting point for both kinds. The two edit rights are off here and are set for an owned
 * task by its detailEditable flag.
 */
export const OWNED_RECORD_CAPABILITIES: Readonly<RecordCapabilities> = {
  canRename: true,
  canDelete: true,
  canExport: true,
  canReport: true,
  canEditContent: false,
  canEditSpeakers: false,
  canViewSummary: true,
  canGenerateSummary: true,
}

/**
 * What holds where the service says nothing about a right; the flags it does send are laid over
 * these.
 */
export const SHARED_RECORD_CAPABILITIES: Readonly<RecordCapabilities> = {
  ...OWNED_RECORD_CAPABILITIES,
  canExport: false,
  canGenerateSummary: false,
}

/** Translations are matched to their paragraph by order alone, so a doubtful order would mix them up. */
export function validateSpeechShareParagraphLayout(
  sources: TransTaskParagraph[],
  targets: TransTaskParagraph[],
  context: string,
): Transcript {
  // A repeated order makes the set smaller than the list: orders 1, 2, 2 give a size of 2 for 3
  // paragraphs. A single missing order would pass that count, hence the check for undefined.
  const orders = new Set(sources.map(({ paragraphOrder }) => paragraphOrder))
  if (orders.size !== sources.length || orders.has(undefined)) {
    throw new Error(`Invalid speech-share source paragraph layout: ${context}`)
  }
  // Several translations may share one order, as for different languages, and a source may have
  // none. What is refused is a translation without a source or without a language.
  if (!targets.every(({ paragraphOrder, targetLang }) => orders.has(paragraphOrder) && targetLang?.trim())) {
    throw new Error(`Invalid speech-share target paragraph layout: ${context}`)
  }
  return { paragraphList: sources, multiTargetParagraphList: targets }
}

/**
 * The caller chooses the start time, because the two kinds fall back differently: to 0 for an
 * owned task, to the present for a shared record.
 */
function commonFields(record: TransTask | SharedRecord, startTime: number) {
  return {
    chineseScript: record.chineseScript,
    title: record.name ?? '',
    useCustomName: record.useCustomName === true,
    createTime: parseRecordTime(record.createTime) ?? startTime,
    creditTime: record.creditTime ?? 0,
    startTime,
    diarizationEnabled: record.diarizationEnabled === true,
  }
}

/**
 * Throws for a speech share whose paragraphs cannot be matched. Other tasks are taken as they are,
 * whatever their paragraph orders.
 */
export function normaliseOwnedTaskDetail(task: TransTask): RecordDetail {
  const { paragraphList = [], multiTargetParagraphList = [] } = task
  if (task.scenarioCode === SPEECH_SHARE_SCENARIO || task.speechShareMode) {
    validateSpeechShareParagraphLayout(paragraphList, multiTargetParagraphList, `taskId=${task.id}`)
  }
  // Only an explicit false locks the transcript; a task without the flag can be edited.
  const isEditable = task.detailEditable !== false
  return {
    ...commonFields(task, task.startTime ?? 0),
    accessType: 'owned_task',
    taskId: task.id,
    scenarioCode: task.scenarioCode,
    endTime: task.endTime ?? 0,
    paragraphList,
    multiTargetParagraphList,
    targetLangList: task.targetLangList ?? [],
    summaryLangList: [],
    capabilities: { ...OWNED_RECORD_CAPABILITIES, canEditContent: isEditable, canEditSpeakers: isEditable },
    ownedTask: task,
  }
}

/**
 * The layout is checked for each shared record, whatever its scenario, so this can throw. A record
 * with just a single targetLang gets a list of that one language.
 */
export function normaliseSharedRecordDetail(record: SharedRecord): RecordDetail {
  const { grantId, sourceTaskId, paragraphList = [], multiTargetParagraphList = [] } = record
  const context = `grantId=${grantId},taskId=${sourceTaskId}`
  // Read once, so that a record without any times gets the same start and end.
  const startTime = record.startTime ?? Date.now()
  // A flag that is present but undefined would overwrite the default when spread, so such flags
  // are taken out first.
  const granted = Object.entries(record.capabilities ?? {}).filter(([, flag]) => flag !== undefined)
  return {
    ...commonFields(record, startTime),
    ...validateSpeechShareParagraphLayout(paragraphList, multiTargetParagraphList, context),
    accessType: 'shared_record',
    grantId,
    taskId: sourceTaskId ?? 0,
    scenarioCode: record.scenarioCode ?? SPEECH_SHARE_SCENARIO,
    endTime: record.endTime ?? startTime,
    targetLangList: record.targetLangList ?? (record.targetLang ? [record.targetLang] : []),
    summaryLangList: record.summaryLangList ?? [],
    capabilities: { ...SHARED_RECORD_CAPABILITIES, ...Object.fromEntries(granted) },
  }
}

/** Its meeting still runs, so more may be said than it holds. */
export const isGrowing = (task: TransTask | undefined): boolean =>
  task?.status === TransTaskStatus.WAIT || task?.status === TransTaskStatus.RUNNING

/**
 * A shared record is found by its grant, not by the presenter's task id, which is 0 when the
 * service did not send it.
 */
export const locatorOf = (detail: RecordDetail): RecordLocator =>
  detail.accessType === 'owned_task' ? ownedLocator(detail.taskId) : sharedLocator(detail.grantId)

/**
 * The title comes in separately and wins over the one in the detail, which may have been loaded
 * before a rename.
 */
export function recordDetailToTask(detail: RecordDetail, title: RecordTitleState): TransTask {
  const { paragraphList, multiTargetParagraphList, targetLangList } = detail
  const { name, useCustomName, startTime } = title
  const shown = { name, useCustomName, startTime, paragraphList, multiTargetParagraphList, targetLangList }
  if (detail.accessType === 'owned_task') {
    // The task as it was loaded keeps the fields that the detail does not carry; what is shown is
    // laid over it.
    return { ...detail.ownedTask, ...shown, detailEditable: detail.capabilities.canEditContent }
  }
  // A shared record has no task of the user's own, so one is put together: finished, in no folder,
  // not starred and not editable. Its userId of -1 is a filler, and its end time serves as the
  // update time.
  return {
    ...shown,
    id: detail.taskId,
    userId: -1,
    status: TransTaskStatus.COMPLETED,
    creditTime: detail.creditTime,
    endTime: detail.endTime,
    createTime: detail.createTime,
    updateTime: detail.endTime,
    folderId: null,
    starred: false,
    speechShareMode: detail.scenarioCode === SPEECH_SHARE_SCENARIO,
    scenarioCode: detail.scenarioCode,
    diarizationEnabled: detail.diarizationEnabled,
    detailEditable: false,
  }
}

/**
 * One of the two is null in each case, so applying the result also clears a selection of the other
 * kind.
 */
export const recordSelectionFromLocator = (locator: RecordLocator) =>
  locator.accessType === 'owned_task'
    ? { selectedTaskId: locator.taskId, selectedSharedGrantId: null }
    : { selectedTaskId: null, selectedSharedGrantId: locator.grantId }

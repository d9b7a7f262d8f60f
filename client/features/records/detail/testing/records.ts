/** Records for tests and measurements. */
import type { TransTask, TransTaskParagraph } from '@shared/service/records'
import { TransTaskStatus } from '@/realtime/speakers'
import { normaliseOwnedTaskDetail, type RecordDetail } from '../../stores/recordDetail'
import { ownedLocator, type RecordTitleState } from '../../stores/titles'

/**
 * Speakers take turns as 1, 2, 3, and each paragraph lasts 8000 with a gap of 1000: order 4 is
 * speaker 2, from 36000 to 44000. `fields` comes last, so even an explicit `undefined` removes a
 * default.
 */
export const paragraph = (order: number, fields: TransTaskParagraph = {}): TransTaskParagraph => ({
  paragraphId: 100 + order,
  paragraphOrder: order,
  speakerId: String((order % 3) + 1),
  startTime: order * 9000,
  endTime: order * 9000 + 8000,
  sourceLang: 'en',
  sourceText: `Source ${order}`,
  targetLang: 'de',
  targetText: `Ziel ${order}`,
  ...fields,
})

/**
 * Repeats the sentence one to four times in turn, so that the paragraphs differ in length.
 */
export const longParagraphs = (count: number): TransTaskParagraph[] =>
  Array.from({ length: count }, (_, order) =>
    paragraph(order, {
      sourceText: `${order}: ${'The crew can be on site next Wednesday. '.repeat(1 + (order % 4))}`,
      targetText: 'Das Team kann nächsten Mittwoch vor Ort sein. '.repeat(1 + (order % 4)),
    }),
  )

/**
 * A given `paragraphList` replaces the three default paragraphs as a whole.
 */
export const storedTask = (fields: Partial<TransTask> = {}): TransTask => ({
  id: 7,
  status: TransTaskStatus.COMPLETED,
  diarizationEnabled: true,
  paragraphList: [0, 1, 2].map((order) => paragraph(order)),
  ...fields,
})

/** Without the capabilities that make a view call the service as it opens. */
export function offlineDetail(task: TransTask): RecordDetail {
  // The other capabilities stay as the task gives them, so tests can still vary them through its
  // fields.
  const detail = normaliseOwnedTaskDetail(task)
  return {
    ...detail,
    capabilities: { ...detail.capabilities, canEditSpeakers: false, canViewSummary: false },
  }
}

/**
 * Points at the same id, 7, that `storedTask` gives its records.
 */
export const TITLE: RecordTitleState = {
  locator: ownedLocator(7),
  name: 'Weekly',
  useCustomName: true,
  startTime: 0,
  revision: 0,
}

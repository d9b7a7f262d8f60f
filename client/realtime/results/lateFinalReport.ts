/**
 * Reports when a sentence that was final already changes its language after others have followed.
 * Rare and only for diagnosis, so it is capped and never disturbs a result.
 */
import { sentenceLanguage } from './languages'
import type { SegmentationMode, SentenceRecord } from './records'
import { getSentenceRevisionIndex } from './revision'

export interface LateFinalLanguageRevision {
  readonly sentence_id: number
  readonly segment_index: number
  readonly sentence_count: number
  readonly later_sentence_count: number
  readonly previous_final: true
  readonly current_final: boolean
  readonly segmentation_mode: SegmentationMode
}

const MAX_REPORTS = 3

export function createLateFinalReport(
  report: ((revision: LateFinalLanguageRevision) => void) | undefined,
  getSegmentationMode: () => SegmentationMode,
) {
  let reports = 0
  const reportedLists = new WeakSet<readonly SentenceRecord[]>()

  /** Call it before the record changes; the answer is called when it has. */
  return function watchLateFinal(list: readonly SentenceRecord[], record: SentenceRecord): () => void {
    const position = getSentenceRevisionIndex(list).positions.get(record.key)
    const watched =
      report &&
      reports < MAX_REPORTS &&
      record.source?.sentenceEnd &&
      !reportedLists.has(list) &&
      position !== undefined
    if (!watched || position === list.length - 1) return () => {}
    const before = sentenceLanguage(record)
    return () => {
      const after = sentenceLanguage(record)
      if (!after || after === before) return
      reportedLists.add(list)
      reports++
      try {
        report({
          sentence_id: record.sentenceId ?? 0,
          segment_index: record.segmentIndex,
          sentence_count: list.length,
          later_sentence_count: list.length - 1 - position,
          previous_final: true,
          current_final: record.source?.sentenceEnd ?? false,
          segmentation_mode: getSegmentationMode(),
        })
      } catch (error) {
        console.debug('[TransRecord] late language revision not reported', error)
      }
    }
  }
}

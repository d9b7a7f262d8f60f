/** Whose words the panels show: the live task's, unless the screen around them brings its own. */
import { inject, type InjectionKey, provide } from 'vue'
import type {
  ParagraphSegmentationPolicy,
  SegmentationMode,
  SentenceRecord,
  TextMap,
} from '@/realtime/results'
import { useTransRecordStore } from '@/realtime/task'

/** Read reactively. */
export interface TranscriptSource {
  readonly sentenceList: readonly SentenceRecord[]
  readonly textMap: TextMap
  readonly transcriptSegmentationMode: SegmentationMode
  readonly paragraphSegmentationPolicy: ParagraphSegmentationPolicy
}

const SOURCE: InjectionKey<TranscriptSource> = Symbol('transcriptSource')

export const provideTranscriptSource = (source: TranscriptSource): void => provide(SOURCE, source)

export const useTranscriptSource = (): TranscriptSource => inject(SOURCE, null) ?? useTransRecordStore()

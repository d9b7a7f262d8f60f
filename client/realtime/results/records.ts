/**
 * The live transcript's records. They are plain objects: whoever changes one announces it in the
 * revision log of its list, and readers follow the log.
 */
import type { SentenceRef } from '../speakers/types'

export type { SentenceRef }

/** One side of a record: what was said, or one translation of it. */
export interface SentenceSide {
  text: string
  /** May be empty. */
  lang: string
  /** The text is final. */
  sentenceEnd: boolean
  /** ms in the task's audio. */
  startTime: number
  endTime: number
  speaker?: string
}

/** A time of which speech is missing. */
export interface MissedSpeech {
  /**
   * For how long there was no line; 0 where it was too slow. Null where the line was somebody else's: the service
   * may have noticed late, and so nobody here can say for how long.
   */
  readonly disconnectedMs: number | null
}

export interface SentenceRecord {
  /** Identity in the list. */
  key: string
  /** The service's number; absent on restored records without references. */
  sentenceId?: number
  segmentIndex: number
  /** Only on restored records: the service's sentences that the stored paragraph covers. */
  sentenceRefs?: SentenceRef[]
  /** Source code, a hyphen, target code. */
  transType: string
  startTime: number
  endTime: number
  speaker?: string
  source: SentenceSide | null
  /** The translation shown for this record. */
  target: SentenceSide | null
  /** All translations by normalised language, where several languages are shown. */
  targets?: Record<string, SentenceSide>
  /** A language correction changed the pair, and the change counts as a switch of language. */
  forceSegmentByLang?: boolean
  /** The record before this one is in another language. Never cleared. */
  isAfterLangSwitch?: boolean
  /** The last one before this record. Where it isn't that of the record before, the text says so. */
  missed?: MissedSpeech | undefined
}

/** How paragraphs treat languages: by pair, or by the language that was spoken. */
export type SegmentationMode = 'pair' | 'one_way' | 'multi_target'

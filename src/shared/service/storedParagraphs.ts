/** The paragraphs of a stored transcript. Read by hand: a schema takes longer over thousands than drawing them. */
import * as v from 'valibot'
import { type Fields, isRecord } from '../util/record'
import type { SentenceRef } from './speakers'

export interface TransTaskParagraph {
  paragraphId?: number
  /** Stands for `paragraphId` where that is absent. */
  id?: number
  transTaskId?: number
  /** The key by which edits address a paragraph. */
  paragraphOrder?: number
  sourceText?: string
  sourceTextOriginal?: string
  sourceEdited?: boolean
  sourceLang?: string
  targetText?: string
  targetTextOriginal?: string
  targetLang?: string
  lastContentId?: number
  speakerId?: string
  startTime?: number
  endTime?: number
  sentenceRefs?: SentenceRef[]
}

const number = (value: unknown) => (typeof value === 'number' ? value : undefined)
const text = (value: unknown) => (typeof value === 'string' ? value : undefined)

const isSentenceRef = (value: unknown): value is SentenceRef =>
  isRecord(value) && typeof value.sentenceId === 'number' && typeof value.segmentIndex === 'number'

const readParagraph = (row: Fields): TransTaskParagraph => ({
  paragraphId: number(row.paragraphId),
  id: number(row.id),
  transTaskId: number(row.transTaskId),
  paragraphOrder: number(row.paragraphOrder),
  sourceText: text(row.sourceText),
  sourceTextOriginal: text(row.sourceTextOriginal),
  sourceEdited: typeof row.sourceEdited === 'boolean' ? row.sourceEdited : undefined,
  sourceLang: text(row.sourceLang),
  targetText: text(row.targetText),
  targetTextOriginal: text(row.targetTextOriginal),
  targetLang: text(row.targetLang),
  lastContentId: number(row.lastContentId),
  speakerId: text(row.speakerId) ?? number(row.speakerId)?.toString(),
  startTime: number(row.startTime),
  endTime: number(row.endTime),
  sentenceRefs: Array.isArray(row.sentenceRefs) ? row.sentenceRefs.filter(isSentenceRef) : undefined,
})

/** A malformed field reads as absent, and a row that is no record is left out. */
export const storedParagraphs = v.pipe(
  v.custom<readonly TransTaskParagraph[]>(Array.isArray),
  v.transform((rows) => (rows as readonly unknown[]).filter(isRecord).map(readParagraph)),
)

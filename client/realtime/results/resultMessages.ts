/** Result messages of the interpretation socket, checked as they come in. */
import { isRecord } from '@shared/util/record'
import { normalizeRealtimeSegmentIndex } from '../speakers/sentenceRefs'
import { isValidSpeakerId, normalizeRealtimeSpeakerId } from '../speakers/speakerRules'
import { parseSentenceId } from './sentenceKeys'

/** One recognised or translated segment. Each carries the whole text of its segment so far. */
export interface ResultSegment {
  /** Empty when the message names no pair. */
  readonly transType: string
  readonly sentenceId: number | undefined
  readonly segmentIndex: number
  readonly text: string
  readonly lang: string
  readonly sentenceEnd: boolean
  /** Last character of the final part, where the text runs on into the next sentence. */
  readonly finalIndex: number | undefined
  readonly startMs: number | undefined
  readonly endMs: number | undefined
  readonly beginTime: number | undefined
  /** Empty for none. */
  readonly speaker: string
  readonly remainingTime: number | undefined
}

export interface TranscriptMessage {
  readonly transType: string
  readonly remainingTime: number | undefined
  readonly transcription: ResultSegment | undefined
  /** The translation into the first listed language. */
  readonly translation: ResultSegment | undefined
}

const code = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

const amount = (value: unknown): number | undefined =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0 ? value : undefined

/** Undefined for a message without readable text: it must not blank the sentence that it names. */
export function parseResultSegment(data: unknown): ResultSegment | undefined {
  if (!isRecord(data)) return undefined
  const { text } = data
  if (typeof text !== 'string') return undefined
  return {
    transType: code(data.transType),
    sentenceId: parseSentenceId(data.sentenceId),
    segmentIndex: normalizeRealtimeSegmentIndex(data.segmentIndex),
    text,
    lang: code(data.lang),
    sentenceEnd: data.sentenceEnd === true,
    finalIndex: amount(data.finalIndex),
    startMs: amount(data.startMs),
    endMs: amount(data.endMs),
    beginTime: amount(data.beginTime),
    speaker: isValidSpeakerId(data.speaker) ? normalizeRealtimeSpeakerId(data.speaker) : '',
    remainingTime: amount(data.remainingTime),
  }
}

export function parseTranscriptMessage(data: unknown): TranscriptMessage | undefined {
  if (!isRecord(data)) return undefined
  const result = isRecord(data.result) ? data.result : {}
  return {
    transType: code(data.transType),
    remainingTime: amount(data.remainingTime),
    transcription: parseResultSegment(result.transcriptionResult),
    translation: parseFirstTranslation(result.translationResult),
  }
}

function parseFirstTranslation(value: unknown): ResultSegment | undefined {
  if (!isRecord(value) || !isRecord(value.translations) || !Array.isArray(value.languageList))
    return undefined
  const language: unknown = value.languageList[0]
  return typeof language === 'string' && Object.hasOwn(value.translations, language)
    ? parseResultSegment(value.translations[language])
    : undefined
}

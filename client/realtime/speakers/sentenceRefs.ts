/** How sentences are identified towards the service, and which paragraphs may change speaker. */
import type { SentenceRef, SpokenSentence } from './types'

const isIndex = (value: unknown): value is number => Number.isInteger(value) && (value as number) >= 0

/**
 * "2" gives 2; blank text, -1, 1.5 and null all give 0.
 */
export function normalizeRealtimeSegmentIndex(value: unknown): number {
  const index = typeof value === 'string' && value.trim() ? Number(value) : value
  return isIndex(index) ? index : 0
}

/** Segments of one sentence stay apart only where several target languages are shown. */
export function shouldPreserveRealtimeSegmentIndex(modes: {
  readonly localMultiTarget: boolean
  readonly speechShare: boolean
}): boolean {
  return modes.localMultiTarget || modes.speechShare
}

/**
 * Without preservation every segment becomes 0, so the segments of one sentence share one key.
 */
export function normalizeRealtimeSegmentIndexForMode(value: unknown, preserve: boolean): number {
  return preserve ? normalizeRealtimeSegmentIndex(value) : 0
}

/**
 * Overrides and sentences are matched through this key. A missing segment index counts as 0, so
 * sentence 5 alone is "5:0".
 */
export function buildRealtimeSentenceRefKey(sentenceId: number | string, segmentIndex: unknown): string {
  return `${sentenceId}:${normalizeRealtimeSegmentIndex(segmentIndex)}`
}

function hasCompleteIdentity(sentence: SpokenSentence): boolean {
  const refs = sentence.sentenceRefs
  if (!refs) return Number.isInteger(sentence.sentenceId)
  // An empty list names nothing, though every() would accept it. Listed references need a numeric
  // segment index, while a sentence's own may be absent.
  return refs.length > 0 && refs.every((ref) => Number.isInteger(ref.sentenceId) && isIndex(ref.segmentIndex))
}

/** The references of a paragraph, once each; none when any sentence can't be named. */
export function buildRealtimeSentenceRefs(sentences: readonly SpokenSentence[]): SentenceRef[] {
  if (!sentences.every(hasCompleteIdentity)) return []
  const refs = new Map<string, SentenceRef>()
  for (const sentence of sentences) {
    // Used only without references; the check above has then made sure of the sentence id.
    const own = { sentenceId: sentence.sentenceId!, segmentIndex: sentence.segmentIndex ?? 0 }
    for (const { sentenceId, segmentIndex } of sentence.sentenceRefs ?? [own]) {
      const ref = { sentenceId, segmentIndex: normalizeRealtimeSegmentIndex(segmentIndex) }
      const key = buildRealtimeSentenceRefKey(ref.sentenceId, ref.segmentIndex)
      // The first occurrence stays: 1:0, 2:1 and again 1:0 give two references.
      if (!refs.has(key)) refs.set(key, ref)
    }
  }
  return [...refs.values()]
}

interface Paragraph {
  readonly sentences: readonly SpokenSentence[]
  readonly isLastParagraph: boolean
}

/**
 * The last paragraph counts as growing even when its sentences have ended, and a sentence without
 * a source counts as not ended.
 */
export function isRealtimeParagraphInProgress({ sentences, isLastParagraph }: Paragraph): boolean {
  return (
    sentences.length > 0 && (isLastParagraph || sentences.some((sentence) => !sentence.source?.sentenceEnd))
  )
}

/**
 * An empty paragraph is not in progress and would pass every(), so its length is tested here as
 * well.
 */
export function isRealtimeParagraphEditable(paragraph: Paragraph): boolean {
  return (
    paragraph.sentences.length > 0 &&
    !isRealtimeParagraphInProgress(paragraph) &&
    paragraph.sentences.every(hasCompleteIdentity)
  )
}

/** Short sentences are spoken together with those that wait behind them: fewer requests, fewer pauses. */
import type { QueuedSpeech } from '@/realtime/speech'

/** Lengths in UTF-16 code units. */
const CJK = { min: 5, max: 60, joiner: '' }
const OTHERS = { min: 15, max: 180, joiner: ' ' }

/** The first of the sentences with those that join it, and how many that are. */
export function mergeShortSentences<Sentence extends QueuedSpeech>(
  waiting: readonly Sentence[],
): { sentence: Sentence; count: number } {
  let sentence = waiting[0]!
  let count = 1
  const { min, max, joiner } = /^[^-]*-(zh|ja|ko)/i.test(sentence.transType) ? CJK : OTHERS
  for (const next of waiting.slice(1)) {
    const text = sentence.text + joiner + next.text
    if (sentence.text.length >= min || text.length > max) break
    const sentenceKeys = [...new Set([...sentence.sentenceKeys, ...next.sentenceKeys])]
    sentence = { ...sentence, id: `${sentence.id}+${next.id}`, text, sentenceKeys }
    count += 1
  }
  return { sentence, count }
}

/** Sentence records for tests, as short as a test can say them. */
import type { SentenceRecord, SentenceSide } from '@/realtime/results'

/**
 * Whatever is left out gets a default: a final sentence from 'en' to 'zh' with the text 'Sentence
 * 3.' for id 3, and no translation.
 */
export interface SentenceWords {
  readonly source?: string
  readonly target?: string
  readonly isFinal?: boolean
  readonly pair?: string
  readonly speaker?: string
  /** ms; by default each sentence follows the one before at once. */
  readonly startTime?: number
  /**
   * Texts by language code, next to the single `target`.
   */
  readonly targets?: Readonly<Record<string, string>>
}

/**
 * With the default start, sentence 3 runs from 3000 to 4000 ms, just where sentence 4 begins.
 */
const LENGTH_MS = 1000

export function createSentence(id: number, words: SentenceWords = {}): SentenceRecord {
  const { pair = 'en-zh', isFinal = true, startTime = id * LENGTH_MS, speaker } = words
  // A pair without a hyphen leaves the target language empty.
  const [from = '', to = ''] = pair.split('-')
  const side = (text: string, lang: string): SentenceSide => ({
    text,
    lang,
    sentenceEnd: isFinal,
    startTime,
    endTime: startTime + LENGTH_MS,
  })
  const targets = Object.entries(words.targets ?? {}).map(([lang, text]) => [lang, side(text, lang)] as const)
  return {
    key: `sentence:${id}:0`,
    sentenceId: id,
    segmentIndex: 0,
    transType: pair,
    startTime,
    endTime: startTime + LENGTH_MS,
    speaker,
    source: side(words.source ?? `Sentence ${id}.`, from),
    target: words.target === undefined ? null : side(words.target, to),
    ...(words.targets ? { targets: Object.fromEntries(targets) } : {}),
  }
}

/** A made-up transcript that grows the way a live one does. */
import { computed } from 'vue'
import { markSentenceChanged, type SentenceRecord, type SentenceSide } from '@/realtime/results'
import { createIncrementalParagraphBuilder } from '../paragraphs/paragraphBuilder'
import { createParagraphRevealFilter } from '../paragraphs/revealFilter'

const WORDS =
  'the installation crew can start on Wednesday and customs cleared the first forty units this morning so we have two full weeks for testing before the handover'.split(
    ' ',
  )
/** Longer than the silence that ends a paragraph. */
const PARAGRAPH_GAP_MS = 5000
/**
 * With the gap, a sentence begins every 8000 ms: the third, at index 2, runs from 16000 to 19000.
 */
const SPOKEN_MS = 3000

/**
 * Takes words in a circle from the 27 above: words(3, 26) gives the last and then the first two,
 * "handover the installation".
 */
const words = (count: number, first: number): string =>
  Array.from({ length: count }, (_, at) => WORDS[(first + at) % WORDS.length]).join(' ')

const side = (text: string, lang: string, sentenceEnd: boolean, startTime: number): SentenceSide => ({
  text,
  lang,
  sentenceEnd,
  startTime,
  endTime: startTime + SPOKEN_MS,
})

/**
 * Fills the transcript with finished sentences, then lets the caller make it grow. The array is
 * changed in place and handed out as it is, so changes are announced separately. At least one
 * paragraph is needed, since announce and both methods take a last sentence for granted.
 */
export function createLiveTranscript(paragraphs: number) {
  const sentences: SentenceRecord[] = []

  function append(wordCount: number, isFinal: boolean): void {
    const at = sentences.length
    const startTime = at * (SPOKEN_MS + PARAGRAPH_GAP_MS)
    sentences.push({
      key: `sentence:${at}:0`,
      sentenceId: at,
      segmentIndex: 0,
      transType: 'en-de',
      startTime,
      endTime: startTime + SPOKEN_MS,
      source: side(words(wordCount, at), 'en', isFinal, startTime),
      target: side(words(wordCount, at + 7), 'de', isFinal, startTime),
    })
  }

  const announce = (): void => markSentenceChanged(sentences, sentences.at(-1)!.key)

  // Lengths run from 8 to 37 words in a mixed order that begins 8, 15, 22, 29, 36, 13, so that
  // rows differ in height. One announcement afterwards serves for all.
  for (let at = 0; at < paragraphs; at++) append(8 + ((at * 7) % 30), true)
  announce()

  return {
    sentences,
    /** The newest sentence ends, and another one begins. */
    beginParagraph(): void {
      const { source, target } = sentences.at(-1)!
      for (const one of [source, target]) one!.sentenceEnd = true
      // Must come before append: announce names the last sentence, and after append that is no
      // longer the one that ended.
      announce()
      append(1, false)
      announce()
    },
    /** A partial result: a few words more, and the translation follows. */
    hearMore(): void {
      const newest = sentences.at(-1)!
      // Three words more each time: a new sentence has 1, then 4, then 7. Both sides are replaced
      // by new objects, still unfinished and with the old start.
      const heard = newest.source!.text.split(' ').length + 3
      newest.source = side(words(heard, sentences.length), 'en', false, newest.startTime)
      newest.target = side(words(heard, sentences.length + 7), 'de', false, newest.startTime)
      announce()
    },
  }
}

export type LiveTranscript = ReturnType<typeof createLiveTranscript>

/** Grouped and filtered as the panels do it. */
export function useBenchParagraphs({ sentences }: LiveTranscript) {
  const build = createIncrementalParagraphBuilder()
  const filter = createParagraphRevealFilter()
  const paragraphIdMap = new Map<string, string>()
  return computed(() =>
    filter(build({ sentenceList: sentences, langPair: 'en-de', paragraphIdMap }), 'all', () => true),
  )
}

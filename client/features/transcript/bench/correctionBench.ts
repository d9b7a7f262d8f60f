/** What it costs to correct a sentence that was said long ago: no more in a long transcript than in a short one. */
import { createLoneTranscript } from '@/realtime/results/testing/loneTranscript'
import { createIncrementalParagraphBuilder } from '../paragraphs/paragraphBuilder'

const SHORT_SENTENCES = 100
/** Eight hours of talk. */
const LONG_SENTENCES = 10_000
const ROUNDS = 20
/** Browsers round the clock, so a single correction can't be timed. */
const CORRECTIONS_A_ROUND = 500

const HEARD = 'We can start with the first forty units on Wednesday.'
const CORRECTED = 'We can start with the first forty unit on Wednesdays.'

function createTranscript(sentences: number): () => number {
  const { handleAsr, sentenceList } = createLoneTranscript()
  const buildParagraphs = createIncrementalParagraphBuilder()
  const paragraphIdMap = new Map<string, string>()

  function hear(sentenceId: number, text: string): void {
    const times = { startMs: sentenceId * 3000, endMs: sentenceId * 3000 + 2500 }
    handleAsr({ transType: 'en-zh', sentenceId, text, lang: 'en', sentenceEnd: true, ...times })
  }
  const readPanel = () =>
    buildParagraphs({ sentenceList: sentenceList.value, langPair: 'en-zh', paragraphIdMap })

  for (let sentenceId = 0; sentenceId < sentences; sentenceId++) hear(sentenceId, HEARD)
  readPanel()

  return () => {
    const begin = performance.now()
    for (let count = 0; count < CORRECTIONS_A_ROUND; count++) {
      hear(sentences / 2, count % 2 === 0 ? CORRECTED : HEARD)
      readPanel()
    }
    return ((performance.now() - begin) * 1000) / CORRECTIONS_A_ROUND
  }
}

/** µs a correction. Both transcripts take turns, so that a busy machine slows both. */
export function runCorrectionBench(): { short: number; long: number } {
  const [timeShort, timeLong] = [createTranscript(SHORT_SENTENCES), createTranscript(LONG_SENTENCES)]
  const best = { short: Infinity, long: Infinity }
  for (let round = 0; round < ROUNDS; round++) {
    best.short = Math.min(best.short, timeShort())
    best.long = Math.min(best.long, timeLong())
  }
  return best
}

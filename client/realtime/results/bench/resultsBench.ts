/** What one result costs in a long transcript and in a short one. It should be the same. */
import { getSentencesForTransType } from '../pairViews'
import { getSentenceRevisionIndex } from '../revision'
import { createLoneTranscript } from '../testing/loneTranscript'

export interface ResultsBenchFigures {
  readonly records: number
  /** µs from the arrival of a result until its panel's list is up to date. */
  readonly costUs: number
}

export interface ResultsBenchResult {
  readonly short: ResultsBenchFigures
  readonly long: ResultsBenchFigures
}

const SHORT_RECORDS = 100
const LONG_RECORDS = 50_000
const ROUNDS = 40
const WARM_UP_ROUNDS = 5
/** Browsers round the clock, so a single result can't be timed. */
const RESULTS_A_ROUND = 3000
const PARTIALS_A_SENTENCE = 9

const PAIR = 'en-zh'
const WORDS = 'We can start with the first forty units on Wednesday'.split(' ')

function createTranscript(records: number) {
  const { handleAsr, handleTranslation, sentenceList } = createLoneTranscript()

  /** The sentence as it stands after some of its words; at its end the translation follows. */
  function hear(sentenceId: number, partial: number): void {
    const sentenceEnd = partial === PARTIALS_A_SENTENCE
    const startMs = sentenceId * 3000
    const result = {
      transType: PAIR,
      sentenceId,
      text: WORDS.slice(0, partial + 1).join(' '),
      lang: 'en',
      sentenceEnd,
      startMs,
      endMs: startMs + partial * 300,
      speaker: '1',
    }
    handleAsr(result)
    if (sentenceEnd) handleTranslation({ ...result, text: '我们可以在星期三开始', lang: 'zh' })
  }

  const readPanel = (): number =>
    getSentenceRevisionIndex(getSentencesForTransType(sentenceList.value, PAIR)).revision

  for (let sentenceId = 0; sentenceId < records; sentenceId++) hear(sentenceId, PARTIALS_A_SENTENCE)
  readPanel()

  /** µs a result. The newest sentence is heard again and again, so the transcript keeps its length. */
  return function timeRound(): number {
    const begin = performance.now()
    for (let count = 0; count < RESULTS_A_ROUND; count++) {
      hear(records - 1, count % (PARTIALS_A_SENTENCE + 1))
      readPanel()
    }
    return ((performance.now() - begin) * 1000) / RESULTS_A_ROUND
  }
}

/** Of the quicker rounds: whatever else the machine does can only add to a round. */
function quietRound(costs: readonly number[]): number {
  return costs.toSorted((a, b) => a - b)[Math.floor(costs.length / 5)]!
}

/** Both transcripts take turns, so that a busy machine slows both. */
export function runResultsBench(): ResultsBenchResult {
  const timeShort = createTranscript(SHORT_RECORDS)
  const timeLong = createTranscript(LONG_RECORDS)
  const short: number[] = []
  const long: number[] = []
  for (let round = -WARM_UP_ROUNDS; round < ROUNDS; round++) {
    const costs = [timeShort(), timeLong()] as const
    if (round < 0) continue
    short.push(costs[0])
    long.push(costs[1])
  }
  return {
    short: { records: SHORT_RECORDS, costUs: quietRound(short) },
    long: { records: LONG_RECORDS, costUs: quietRound(long) },
  }
}

/** What one message costs a viewer of a long presentation in ten languages, and of a short one. */
import { ref } from 'vue'
import { createIncrementalParagraphBuilder } from '@/features/transcript'
import { parseResultSegment } from '@/realtime/results'
import { createViewerSpeakers } from '../transcript/viewerSpeakers'
import { createViewerTranscript } from '../transcript/viewerTranscript'

const LANGUAGES = ['de', 'zh', 'ja', 'ko', 'fr', 'ru', 'it', 'es', 'pt', 'ar']
const WORDS = 'We can start with the first forty units on Wednesday'.split(' ')
const SHORT_SENTENCES = 100
const LONG_SENTENCES = 50_000
const ROUNDS = 40
const WARM_UP_ROUNDS = 5
/** Browsers round the clock, so a single message can't be timed. */
const STEPS_A_ROUND = 200

function createViewer(sentences: number): () => number {
  const transcript = createViewerTranscript({
    availableTargetLangs: ref(LANGUAGES),
    selectedTargetLang: ref('de'),
    speakerOf: (sentence) => speakers.speakerOf(sentence),
  })
  const speakers = createViewerSpeakers({ socket: { send: () => true }, transcript, isEnabled: ref(true) })
  const buildParagraphs = createIncrementalParagraphBuilder()
  const paragraphIdMap = new Map<string, string>()

  function readPanel(): void {
    const sentenceList = transcript.sentenceList.value
    buildParagraphs({ sentenceList, paragraphIdMap, isSingleChannel: true, diarizationEnabled: true })
  }

  /** The original so far, and each of its translations. */
  function hear(sentenceId: number, words: number, afterEach?: () => void): void {
    const result = {
      transType: 'en-de',
      sentenceId,
      text: WORDS.slice(0, words).join(' '),
      lang: 'en',
      sentenceEnd: words === WORDS.length,
      startMs: sentenceId * 3000,
      endMs: sentenceId * 3000 + words * 300,
      speaker: String(1 + (Math.floor(sentenceId / 4) % 2)),
    }
    transcript.applyViewerAsr(parseResultSegment(result)!)
    afterEach?.()
    for (const lang of LANGUAGES) {
      transcript.applyViewerTranslation(parseResultSegment({ ...result, lang, transType: `en-${lang}` })!)
      afterEach?.()
    }
  }

  for (let sentenceId = 0; sentenceId < sentences; sentenceId++) hear(sentenceId, WORDS.length)
  readPanel()

  /** µs a message. The newest sentence is heard again and again, so the transcript keeps its length. */
  return function timeRound(): number {
    const begin = performance.now()
    for (let step = 0; step < STEPS_A_ROUND; step++) hear(sentences - 1, 1 + (step % WORDS.length), readPanel)
    return ((performance.now() - begin) * 1000) / (STEPS_A_ROUND * (1 + LANGUAGES.length))
  }
}

/** Of the quicker rounds: whatever else the machine does can only add to a round. */
const quietRound = (costs: readonly number[]): number =>
  costs.slice(WARM_UP_ROUNDS).sort((a, b) => a - b)[Math.floor(ROUNDS / 5)]!

/** Both viewers take turns, so that a busy machine slows both. */
export function runViewerBench(): { shortUs: number; longUs: number } {
  const [timeShort, timeLong] = [createViewer(SHORT_SENTENCES), createViewer(LONG_SENTENCES)]
  const rounds = Array.from({ length: WARM_UP_ROUNDS + ROUNDS }, () => [timeShort(), timeLong()] as const)
  return {
    shortUs: quietRound(rounds.map(([short]) => short)),
    longUs: quietRound(rounds.map(([, long]) => long)),
  }
}

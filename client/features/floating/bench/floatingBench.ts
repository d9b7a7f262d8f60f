/** What a result costs the main window while the floating one is open: from the sentence to the bridge. */
import { createPinia } from 'pinia'
import { createApp, nextTick } from 'vue'
import { markSentenceChanged, type SentenceRecord } from '@/realtime/results'
import { useTransRecordStore } from '@/realtime/task'
import { type MacPipController, useMacPipController } from '../window/useMacPipController'

/**
 * At least 80 characters are needed: the tenth result of a paragraph takes a slice of 8 * 10, and
 * with a shorter text the last results would no longer differ.
 */
const TEXT = 'customs cleared the first forty units this morning so we have two full weeks for testing'
/** Longer than the silence that ends a paragraph. */
const PARAGRAPH_MS = 8000
const RESULTS_PER_PARAGRAPH = 10
const RESULTS_PER_ROUND = 200
/**
 * At ten results a paragraph, a round adds 20 paragraphs, so after nine rounds the windows hold
 * 280 and 10,180.
 */
const ROUNDS = 9

/**
 * Paragraph 2 lasts from 16000 to 17000 ms, which leaves 7 s of silence before the next. The key
 * depends on `at` alone, so a longer text for the same place is still the same sentence.
 */
function sentenceAt(at: number, length: number): SentenceRecord {
  const times = { startTime: at * PARAGRAPH_MS, endTime: at * PARAGRAPH_MS + 1000 }
  const side = (lang: string) => ({ ...times, lang, text: TEXT.slice(0, length), sentenceEnd: true })
  const names = { key: `sentence:${at}:0`, sentenceId: at, segmentIndex: 0, transType: 'en-de' }
  return { ...names, ...times, source: side('en'), target: side('de') }
}

/** Gives a function that plays one round, and tells its microseconds a result. */
async function openWindowOver(paragraphs: number): Promise<() => Promise<number>> {
  const pinia = createPinia()
  let controller!: MacPipController
  const setup = () => {
    controller = useMacPipController({ isSupported: true, speakerLabelsSupported: true })
    return () => null
  }
  createApp({ setup }).use(pinia).mount(document.createElement('div'))
  const task = useTransRecordStore(pinia)
  const sentences = Array.from({ length: paragraphs }, (_, at) => sentenceAt(at, TEXT.length))
  task.sentenceList = sentences
  task.taskStatus = 'starting'
  await nextTick()
  if (!(await controller.openMacPip())) throw new Error('The floating window did not open')

  return async () => {
    const begin = performance.now()
    for (let result = 0; result < RESULTS_PER_ROUND; result++) {
      const step = result % RESULTS_PER_PARAGRAPH
      const at = step === 0 ? sentences.length : sentences.length - 1
      const heard = sentenceAt(at, 8 * (step + 1))
      // A known record is changed in place and keeps its identity. The write goes to the plain
      // array, which Vue does not track, hence the explicit mark.
      sentences[at] = Object.assign(sentences[at] ?? heard, heard)
      markSentenceChanged(sentences, heard.key)
      // Without this wait Vue would gather the 200 changes into one flush, and the time for a
      // result would mean nothing.
      await nextTick()
    }
    return ((performance.now() - begin) * 1000) / RESULTS_PER_ROUND
  }
}

export async function runFloatingBench(): Promise<{ short: number; long: number }> {
  let sent = 0
  window.desktopAPI = {
    openMacPipWindow: async () => true,
    syncMacPipState: async (state) => Boolean(structuredClone(state) && ++sent),
  }
  const [playShort, playLong] = [await openWindowOver(100), await openWindowOver(10_000)]
  const best = { short: Infinity, long: Infinity }
  // Short and long take turns, so a slow spell of the machine falls on both, and the minimum drops
  // the disturbed rounds.
  for (let round = 0; round < ROUNDS; round++) {
    best.short = Math.min(best.short, await playShort())
    best.long = Math.min(best.long, await playLong())
  }
  if (sent < 2 * ROUNDS * RESULTS_PER_ROUND) throw new Error('Results did not reach the floating window')
  return best
}

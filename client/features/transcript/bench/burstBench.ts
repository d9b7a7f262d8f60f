/** A line that was down for a while hands over at once what was said meanwhile, a message each. */
import { createPinia } from 'pinia'
import { createApp, h, shallowRef } from 'vue'
import '@/kit/styles/base.css'
import '@/kit/styles/tokens.css'
import { paintFrame } from '@/kit/testing/paintFrame'
import { loadLocale } from '@/locales'
import { DEFAULT_PARAGRAPH_SEGMENTATION_POLICY, type SentenceRecord } from '@/realtime/results'
import { createLoneTranscript } from '@/realtime/results/testing/loneTranscript'
import { useTransRecordStore } from '@/realtime/task'
import { provideTranscriptSource } from '../panel/transcriptSource'
import TranslatePanelsContainer from '../panel/TranslatePanelsContainer.vue'

/**
 * With nine partials and one translation a sentence, 140 sentences make 1400 messages in a burst.
 */
const SENTENCES = 140
const PARTIALS = 9
const WORDS = 'customs cleared the first forty units this morning so we can start on Wednesday'.split(' ')
const ROUNDS = 10

/**
 * The number makes each translation unique, which isShown relies on to recognise the last one.
 */
const translationOf = (sentenceId: number): string =>
  `海关今天早上已经放行了第${sentenceId}台设备，我们可以在星期三开始。`

type Message = () => void

/**
 * Mounts the real panels in a host of fixed size and prepares the burst without playing it. The
 * caller decides when the messages run and when the panels get the list, and must call close, or
 * the host stays in the page.
 */
function openPanels() {
  const { sentenceList, textMap, handleAsr, handleTranslation } = createLoneTranscript()
  const shownList = shallowRef<SentenceRecord[]>([])
  const host = document.createElement('div')
  host.style.cssText = 'position: fixed; inset: 0; width: 1100px; height: 700px'
  document.body.append(host)
  const app = createApp({
    setup() {
      const task = useTransRecordStore()
      task.setTransLang(0, 'en-zh')
      provideTranscriptSource({
        // A getter, so that each read goes through shownList: the panels have an empty list until
        // show is called.
        get sentenceList() {
          return shownList.value
        },
        textMap: textMap.value,
        transcriptSegmentationMode: 'pair',
        paragraphSegmentationPolicy: DEFAULT_PARAGRAPH_SEGMENTATION_POLICY,
      })
      return () => h(TranslatePanelsContainer, { langPairs: ['en-zh', 'zh-en'] })
    },
  })
  app.use(createPinia()).mount(host)

  const messages: Message[] = []
  for (let sentenceId = 0; sentenceId < SENTENCES; sentenceId++) {
    const startMs = sentenceId * 3000
    const result = { transType: 'en-zh', sentenceId, startMs, endMs: startMs + 2500, speaker: '1' }
    for (let partial = 1; partial <= PARTIALS; partial++) {
      // Each partial repeats the sentence from its beginning: of 14 words the first has ceil(14 /
      // 9) = 2, the fifth 8, and the ninth all 14, which is also the one marked as the end.
      const text = WORDS.slice(0, Math.ceil((partial * WORDS.length) / PARTIALS)).join(' ')
      messages.push(() => handleAsr({ ...result, text, lang: 'en', sentenceEnd: partial === PARTIALS }))
    }
    const text = translationOf(sentenceId)
    messages.push(() => handleTranslation({ ...result, text, lang: 'zh', sentenceEnd: true }))
  }
  return {
    messages,
    // Hands over the array that sentenceList holds at this moment, not a copy of it.
    show: (): void => void (shownList.value = sentenceList.value),
    // The translation of the last sentence is the last message, so once its text is in the page
    // the burst has been worked through.
    isShown: (): boolean => host.textContent.includes(translationOf(SENTENCES - 1)),
    close(): void {
      app.unmount()
      host.remove()
    },
  }
}

/** Each message in a task of its own, as a socket gives them. */
function receive(messages: readonly Message[]): Promise<void> {
  // Functions can't be posted to a port, so the numbers of the messages travel and the listener
  // looks each one up. An empty list would never resolve, as no number arrives.
  const { port1, port2 } = new MessageChannel()
  return new Promise((resolve) => {
    port1.addEventListener('message', ({ data }: MessageEvent<number>) => {
      messages[data]!()
      if (data === messages.length - 1) resolve()
    })
    // A port that is listened to with addEventListener holds its messages back until it is
    // started.
    port1.start()
    for (const at of messages.keys()) port2.postMessage(at)
  })
}

async function timeBurst(isShownMeanwhile: boolean): Promise<number> {
  const { messages, show, isShown, close } = openPanels()
  if (isShownMeanwhile) show()
  // Two frames let the mounted panels settle, so that opening them isn't timed.
  await paintFrame()
  await paintFrame()
  const begin = performance.now()
  await receive(messages)
  if (!isShownMeanwhile) show()
  while (!isShown()) await paintFrame()
  const took = performance.now() - begin
  close()
  return took
}

/** ms until the whole burst is painted: with panels that follow it, and with panels that open on its last state. */
export async function runBurstBench(): Promise<{ ours: number; rival: number }> {
  await loadLocale('en-US')
  const best = { ours: Infinity, rival: Infinity }
  for (let round = 0; round < ROUNDS; round++) {
    // The fastest round counts, since a disturbance makes a round slower and hardly ever faster.
    // The two ways alternate, so that a busy spell meets both.
    best.ours = Math.min(best.ours, await timeBurst(true))
    best.rival = Math.min(best.rival, await timeBurst(false))
  }
  return best
}

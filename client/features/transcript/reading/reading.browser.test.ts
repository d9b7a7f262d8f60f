/*
 * Mounts the real panels in a browser as a read-only viewer sees them, with a fake player in place
 * of the service's voice. Sentences are put into the task store, the player's position is moved by
 * hand, and the tests read the outcome from the DOM after painting. They cover the band that
 * follows the spoken words and the reveal of newly arrived text. The player and its position are
 * shared by all tests in the file.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type App, createApp, h, reactive } from 'vue'
import '@/kit/styles/tokens.css'
import '@/kit/styles/base.css'
import { useUserConfigStore } from '@/core/deviceSettings'
import { loadLocale } from '@/locales'
import { markSentenceChanged } from '@/realtime/results'
import { useTransRecordStore } from '@/realtime/task'
import TranslatePanelsContainer from '../panel/TranslatePanelsContainer.vue'
import { createSentence, type SentenceWords } from '../testing/sentences'
import { painted } from '../viewport/testing/liveList'

let app: App
let host: HTMLElement
let task: ReturnType<typeof useTransRecordStore>
let config: ReturnType<typeof useUserConfigStore>
/**
 * Changed in place by bandAt; the player hands out this same object at each reading.
 */
const position = { source: 'clip', currentTime: 0, duration: 10 }
/**
 * Reactive, so that setting isPlaying or the text on it reaches the mounted panels.
 */
const player = reactive({
  isPlaying: false,
  isAudible: true,
  isPlaybackInterruptible: false,
  ttsBehindLatest: false,
  ttsBacklogCount: 0,
  currentPlayingText: '',
  currentPlayingTransType: 'en-de',
  currentPlayingSentenceKeys: ['sentence:0:0', 'sentence:1:0'],
  readPlaybackPosition: vi.fn(() => position),
  interrupt() {},
  jumpToLatest() {},
})

beforeEach(async () => {
  localStorage.clear()
  await loadLocale('en-US')
  const pinia = createPinia()
  setActivePinia(pinia)
  task = useTransRecordStore()
  config = useUserConfigStore()
  host = document.body.appendChild(document.createElement('div'))
  host.style.cssText = 'width: 900px; height: 500px'
  // The read-only flag makes the panels follow this controller instead of the task's own players.
  const viewer = { langPairs: ['en-de'], viewerReadonly: true, viewerTtsPlaybackController: player }
  app = createApp({ render: () => h(TranslatePanelsContainer, viewer) })
  app.use(pinia).mount(host)
})
afterEach(() => {
  // The player outlives the test, so it must be silent before the next panels are mounted.
  player.isPlaying = false
  app.unmount()
  host.remove()
})

async function say(words: SentenceWords): Promise<void> {
  task.sentenceList.push(createSentence(task.sentenceList.length, { pair: 'en-de', ...words }))
  markSentenceChanged(task.sentenceList, task.sentenceList.at(-1)!.key)
  await painted()
}

/**
 * Gives the marked words with the band's rounded position, which runs from 100 at the start of a
 * piece to 0 at its end. Waits twice, since the position has to be polled before the band can be
 * drawn from it.
 */
async function bandAt(currentTime: number, source = 'clip') {
  Object.assign(position, { currentTime, source })
  await painted()
  await painted()
  return [...host.querySelectorAll<HTMLElement>('.tts-reading-active')].map((piece) => [
    piece.textContent,
    Math.round(Number.parseFloat(piece.style.getPropertyValue('--tts-position'))),
  ])
}

test('the band moves over the words of a clip, from sentence to sentence and never back', async () => {
  await say({ target: 'Nun, guten Tag.' })
  await say({ target: 'Wie gehts heute?' })
  const line = host.querySelector('.target-text')!
  const written = line.textContent
  // The clip differs from the sentences in punctuation and case, and leaves out words of both.
  Object.assign(player, { isPlaying: true, currentPlayingText: 'Guten Tag! Wie gehts' })

  // The clip's two halves are equally long. At 2.5 of 10 seconds a quarter is heard, which is half
  // of the first piece, hence 50. At 5 the second piece begins at 100, and going back to 1 changes
  // nothing. Only a new source starts again.
  expect(await bandAt(2.5)).toEqual([['guten Tag', 50]])
  expect(await bandAt(5)).toEqual([['Wie gehts', 100]])
  expect(await bandAt(1)).toEqual([['Wie gehts', 100]])
  expect(await bandAt(10)).toEqual([['Wie gehts', 0]])
  expect(await bandAt(0, 'next clip')).toEqual([['guten Tag', 100]])
  expect(line.textContent).toBe(written)

  player.isPlaying = false
  expect(await bandAt(1)).toEqual([])
  // Forgets the calls made during playback, so that any later one would show polling that goes on
  // after the end.
  player.readPlaybackPosition.mockClear()
  await bandAt(2)
  expect(player.readPlaybackPosition).not.toHaveBeenCalled()
})

test('a paragraph that arrives finished is revealed, and not again when it is drawn anew', async () => {
  const panel = host.querySelector('.translate-panel')!
  await say({ target: 'Guten Tag.' })
  expect(panel.querySelector('.new-text')?.textContent).toBe('Guten Tag.')
  // Moves the clock on by a second, so the text no longer counts as new when the changed display
  // mode draws it again.
  const later = vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 1000)
  config.updatePanelConfig(0, { textDisplayMode: 'translation-only' })
  await painted()
  later.mockRestore()
  // The missing source text proves that the panel really was redrawn.
  expect([panel.querySelector('.source-text'), panel.querySelector('.new-text')]).toEqual([null, null])
  expect(panel.querySelector('.target-text')?.textContent).toBe('Guten Tag.')
})

/*
 * Follows one list of sentences through a visible, a hidden and again a visible page, and checks
 * which texts count as revealed. Frames are queued by hand, so a change reaches the watcher when
 * paint runs, and the counts are read after that.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createApp, nextTick } from 'vue'
import { markSentenceChanged, type SentenceRecord } from '@/realtime/results'
import { createSentence } from '../testing/sentences'
import { provideSentenceChanges, useReveals } from './reveals'

let frames: (() => void)[]
const sentences: SentenceRecord[] = []

beforeEach(() => {
  frames = []
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => frames.push(draw))
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/**
 * Taking the whole queue out first leaves callbacks requested during drawing for the next paint.
 * The tick then lets Vue's watchers run.
 */
function paint(): Promise<void> {
  for (const draw of frames.splice(0)) draw()
  return nextTick()
}

function say(target: string): void {
  sentences.push(createSentence(sentences.length, { target }))
  markSentenceChanged(sentences, sentences.at(-1)!.key)
}

function show(state: DocumentVisibilityState): void {
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(state)
  document.dispatchEvent(new Event('visibilitychange'))
}

test('what came while the page was hidden is no new text when it is seen again', async () => {
  // Set in a child's setup, because inject finds what an ancestor provides, not what the same
  // component provides.
  let countReveals!: ReturnType<typeof useReveals>
  const child = { setup: () => ((countReveals = useReveals()), () => null) }
  const app = createApp({
    components: { child },
    setup: () => provideSentenceChanges(() => sentences),
    template: '<child />',
  })
  app.mount(document.createElement('div'))
  const reveals = (): number[] =>
    countReveals(
      sentences.map((sentence) => ({
        id: sentence.key,
        text: sentence.target!.text,
        isFinal: true,
        sentence,
      })),
    )

  say('One.')
  await paint()
  expect(reveals()).toEqual([1])
  show('hidden')
  say('Two.')
  // Comes before paint, while the revision of "Two." is still unseen; that marks it as late.
  show('visible')
  await paint()
  expect(reveals()).toEqual([1, 0])
  say('Three.')
  await paint()
  expect(reveals()).toEqual([1, 0, 1])
  app.unmount()
})

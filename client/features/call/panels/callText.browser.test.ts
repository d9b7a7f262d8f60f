/*
 * Draws both panels of a call in a real browser and checks what a reader sees and what a screen
 * reader is given. Sentences go through the real `reduceTranscript`, and the lines it returns are
 * put into a reactive call state that the mounted panels watch. Every test starts with an empty
 * transcript and a new app, and measures positions only after the browser has painted or a poll
 * has succeeded.
 */
import { createPinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { type App, createApp, h, reactive } from 'vue'
import '@/kit/styles/tokens.css'
import '@/kit/styles/base.css'
import '@/kit/styles/controls.css'
import type { Region } from '@/core/region'
import { loadLocale } from '@/locales'
import { callLinkApi } from '../api/callLinkApi'
import { EMPTY_TRANSCRIPT, reduceTranscript, type TranscriptEvent } from '../runtime/lines'
import type { CallLinkRuntime } from '../runtime/runtime'
import { createCallState } from '../runtime/state'
import { loadCallLinkTtsCatalog } from '../voices/catalog'
import CallLinkDualPanels from './CallLinkDualPanels.vue'

let app: App
let host: HTMLElement
let transcript = EMPTY_TRANSCRIPT
let call: ReturnType<typeof createCallState>
let place: { region: Region }

beforeEach(async () => {
  localStorage.clear()
  await loadLocale('en-US')
  transcript = EMPTY_TRANSCRIPT
  // At volume 1 the translations count as heard, which keeps the screen reader silent. A test that
  // wants them read out sets the volume to 0.
  call = reactive(Object.assign(createCallState(), { localConnectionState: 'connected', playbackVolume: 1 }))
  host = document.body.appendChild(document.createElement('div'))
  host.style.cssText = 'display: flex; flex-direction: column; width: 700px; height: 500px'
  // The panels get bare state, cast to a runtime. A panel that came to call a method of the
  // runtime while drawing would fail here.
  const runtime = call as unknown as CallLinkRuntime
  // Reactive and spread inside the render function, so that a test can change the region after
  // mounting.
  place = reactive({ region: 'global' })
  const people = { selfLang: 'en', peerLang: 'de', peerName: 'Li' }
  app = createApp(() => h(CallLinkDualPanels, { runtime, ...people, ...place }))
  app.use(createPinia()).mount(host)
})
afterEach(() => {
  app.unmount()
  host.remove()
})

/**
 * The id settles speaker and time: multiples of 3 are this side's, the others are the peer's, and
 * sentence 20 arrives at 60,000 ms. Recognition and translation with the same id belong to one
 * sentence.
 */
function hear(kind: TranscriptEvent['kind'], sentenceId: number, text: string, isFinal = true): void {
  const segment = { text, sentenceEnd: isFinal, requestId: 'r', sentenceId, segmentIndex: 0 }
  const speaker = sentenceId % 3 ? 'peer' : 'me'
  transcript = reduceTranscript(transcript, {
    kind,
    speaker,
    segment,
    now: sentenceId * 3000,
    callStartedAt: 0,
  })
  call.lines = transcript.lines
}

/**
 * The repeats run from 0 to 6, so that lines differ in height: sentence 249 has its second phrase
 * four times, sentence 252 not at all.
 */
function say(id: number): void {
  hear('recognition', id, `Satz ${id}. ${'Die Lieferung kommt. '.repeat(id % 7)}`)
  hear('translation', id, `Sentence ${id}. ${'The goods will come. '.repeat(id % 7)}`)
}

/**
 * The timer is set inside the frame's callback and so runs after it, when the browser has had its
 * chance to lay out and paint.
 */
const painted = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)))

/** The call so far, and then a sentence in each picture. */
async function talk(from: number, to: number): Promise<void> {
  for (let id = from; id < to; id++) {
    say(id)
    // The first 191 sentences go in without a pause, which saves their frames. From 191 on each is
    // painted by itself, so that the list has to follow them one by one.
    if (id > 190) await painted()
  }
}

const area = (): HTMLElement => host.querySelector('[role=log]')!
/**
 * Undefined when no such line is drawn. The full stop in a text like "Sentence 25." matters, as
 * without it sentence 250 would match too.
 */
const boxOf = (text: string): DOMRect | undefined =>
  [...area().querySelectorAll('p')].find((one) => one.textContent.includes(text))?.getBoundingClientRect()
function isInSight(text: string): boolean {
  const [box, view] = [boxOf(text), area().getBoundingClientRect()]
  return box !== undefined && box.top >= view.top && box.bottom <= view.bottom
}
const returnButton = page.getByRole('button', { name: 'Jump to latest' })

test('a long call is followed to its last words, and can be read back in peace', async () => {
  await talk(0, 250)
  await expect.poll(() => isInSight('Sentence 249.')).toBe(true)

  await userEvent.wheel(area(), { delta: { y: -2500 } })
  await expect.element(returnButton).toBeVisible()
  // Lets the scrolling come to rest, since a position measured during it would differ from the
  // later one for no fault of the new lines.
  await new Promise((done) => setTimeout(done, 500))
  const read = [...area().querySelectorAll('p')]
    .map(({ textContent }) => textContent.split('.')[0]!)
    .find(isInSight)!
  const before = boxOf(read)!.top
  await talk(250, 270)
  // A precision of 0 allows less than half a pixel: twenty new sentences below must not move the
  // one being read.
  expect(boxOf(read)!.top).toBeCloseTo(before, 0)

  const warning = page.getByText('Some audio could not be uploaded')
  // The warning has to appear and go again, and neither change may shift the text.
  for (const [isLosingSpeech, shown] of [[true, 1] as const, [false, 0] as const]) {
    Object.assign(call, { isLosingSpeech })
    await expect.poll(() => warning.elements().length).toBe(shown)
    await painted()
    expect(boxOf(read)!.top).toBeCloseTo(before, 0)
  }

  await returnButton.click()
  await expect.poll(() => isInSight('Sentence 269.')).toBe(true)
  await talk(270, 275)
  await expect.poll(() => isInSight('Sentence 274.')).toBe(true)
})

test('the oldest lines stay while somebody reads them, and leave when the text is followed again', async () => {
  await talk(0, 250)
  // Of sentences 0 to 249 the newest 200 are kept, which makes 50 the oldest.
  const first = 'Sentence 50.'
  await userEvent.wheel(area(), { delta: { y: -100_000 } })
  await expect.poll(() => isInSight(first)).toBe(true)
  await new Promise((done) => setTimeout(done, 500))
  const before = boxOf(first)!.top
  await talk(250, 290)
  // The kept lines now begin at 90. Sentences 50 to 89 remain only because somebody is reading
  // back.
  expect(boxOf(first)!.top).toBeCloseTo(before, 0)

  await returnButton.click()
  await expect.poll(() => isInSight('Sentence 289.')).toBe(true)
  await userEvent.wheel(area(), { delta: { y: -100_000 } })
  await expect.poll(() => isInSight('Sentence 90.')).toBe(true)
  // Following the text again has dropped what was held for the reader, so scrolling up now ends at
  // 90.
  expect(boxOf('Sentence 89.')).toBeUndefined()
})

test('a translation that is still growing looks so, and is read out only when it stands', async () => {
  hear('recognition', 1, 'Die Lieferung kommt am Montag.')
  const seen: (string | boolean | null)[][] = []
  for (const [text, isFinal] of [
    ['The goods', false],
    ['The goods will come on Monday.', true],
  ] as const) {
    hear('translation', 1, text, isFinal)
    await painted()
    const shown = area().querySelector('.target-text')!
    // Read after each paint, because the growing text and the final one are shown in turn for the
    // same sentence.
    seen.push([
      shown.textContent.trim(),
      shown.classList.contains('interim'),
      shown.getAttribute('aria-hidden'),
    ])
  }
  expect(seen).toEqual([
    ['The goods', true, 'true'],
    ['The goods will come on Monday.', false, null],
  ])
})

test('a screen reader says who speaks, and only what nobody hears or has said', async () => {
  const said = () => host.querySelector('[aria-live=polite]')?.textContent.trim()
  hear('recognition', 1, 'Die Lieferung kommt am Montag.')
  hear('translation', 1, 'The goods will come on Monday.', true)
  await painted()
  expect(said()).toBe('')
  call.playbackVolume = 0
  hear('recognition', 2, 'Oder am Dienstag.')
  hear('translation', 2, 'Or on Tuesday.', true)
  await painted()
  hear('recognition', 3, 'On Tuesday, please.')
  hear('recognition', 4, 'Gut.')
  hear('translation', 4, 'Good.', true)
  await painted()
  // Sentence 1 was heard and 3 is this side's own, so neither is read out. Sentence 2 follows one
  // of the same speaker and carries no name; 4 comes after 3 and is introduced as Li's.
  expect(said()).toBe('Or on Tuesday.Li: Good.')
})

test('a screen reader says what comes in a language without voices, unless the other side’s own is heard', async () => {
  const said = () => host.querySelector('[aria-live=polite]')?.textContent.trim()
  // An empty catalog has a voice for no language. It must be loaded for the region the panels
  // show, and before the first sentence arrives.
  vi.spyOn(callLinkApi, 'getTtsCatalog').mockResolvedValue({ scope: 'call_link', targets: {}, voices: {} })
  place.region = 'cn'
  await loadCallLinkTtsCatalog('cn')
  hear('recognition', 1, 'Die Lieferung kommt am Montag.')
  hear('translation', 1, 'The goods will come on Monday.')
  await painted()
  call.peerCloneState = 'ready'
  hear('recognition', 2, 'Oder am Dienstag.')
  hear('translation', 2, 'Or on Tuesday.')
  await painted()
  // Sentence 2 is missing because by then the peer's own voice was ready, and so it could be
  // heard.
  expect(said()).toBe('Li: The goods will come on Monday.')
})

// The first row sets `callStartedAt` as well, since an unstable network is spoken of only after
// there has been a connection.
test.each([
  ['The network is unstable', { callStartedAt: 1, localConnectionState: 'reconnecting' }],
  ['Some audio could not be uploaded', { isLosingSpeech: true }],
] as const)('the last words stay above the notice "%s"', async (words, state) => {
  host.style.width = '300px'
  await talk(0, 40)
  Object.assign(call, state)
  const text = page.getByText(words)
  await expect.element(text).toBeVisible()
  const notice = text.element().getBoundingClientRect()
  const last = [...area().querySelectorAll('p')].at(-1)!
  await expect.poll(() => last.getBoundingClientRect().bottom).toBeLessThan(notice.top)
})

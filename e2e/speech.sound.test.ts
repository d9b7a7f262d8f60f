/*
 * Checks the spoken translation by listening to what the page really plays: its order, its voice,
 * its pauses and its end. The hook before each test attaches the listener and then lets the
 * visitor come back to the client; heardClips gives the clips heard so far. With speech set to
 * tones, the pitch of a clip can be read back as its sentence and voice, which makes exact
 * comparison possible. The last two tests leave that setting alone. Several tests hold requests
 * back and release them in an order of their own.
 */
import type { Page, Route } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { SCRIPT } from '../local/service/live/script'
import { readMark } from '../local/service/speech/markedTones'
import { expectAccessible } from './support/accessibility'
import { comeBack, endTask, readUntil, startButton } from './support/journey'
import { findSpeechPlayer, type HeardClip, listenTo } from './support/listener'
import { putIntoPhone } from './support/phone'
import { openStage, openVisitor, type Stage, type Visitor } from './support/stage'

/** What the first panel has to say, in its order. */
const SENTENCES = SCRIPT.filter(({ side }) => side === 0).map(({ text }) => text.zh)
const PATIENCE = { timeout: 30_000 }

// Sentences come at the pace of speech.
vi.setConfig({ testTimeout: 120_000 })

let stage: Stage
let visitor: Visitor
let page: Page
let heardClips: () => Promise<HeardClip[]>

beforeAll(async () => void (stage = await openStage()))
afterAll(() => stage?.close())
beforeEach(async () => {
  stage.service.world.reset()
  visitor = await openVisitor(stage)
  page = visitor.page
  // Attached before comeBack opens the client, so that no player is missed.
  heardClips = await listenTo(page)
  await comeBack(page, stage)
})
afterEach(() => visitor.close())

/**
 * A few stray readings do not shift the result: 440, 442 and 900 give 442. With an even count it
 * takes the upper of the two middle values, and with no values it gives undefined. The given list
 * keeps its order.
 */
const median = (values: number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1]!
/**
 * Turns each heard clip into the sentence and voice that its typical pitch stands for, in the
 * order of hearing.
 */
const heardMarks = async () =>
  (await heardClips()).map(({ hertz }) => readMark(stage.service.world, median(hertz)))

/**
 * Opens the settings, makes the change and closes them again. The wait at the end matters: a press
 * on the loudspeaker while the panel is still open could close it instead of opening it.
 */
async function inSpeechSettings(change: () => Promise<void>): Promise<void> {
  const loudspeaker = page.getByRole('button', { name: 'Voice playback:' }).first()
  await loudspeaker.click()
  await change()
  await page.keyboard.press('Escape')
  await expect.poll(() => loudspeaker.getAttribute('aria-expanded')).toBe('false')
}

async function chooseVoice(name: string): Promise<void> {
  await page.getByRole('button', { name: /^Select voice/i }).click()
  await page.getByRole('radio', { name, exact: true }).click()
}

/** The stand-in never stops talking, so the voice must not wait for a silence. */
const switchSpeechOn = (voice: string) =>
  inSpeechSettings(async () => {
    await page.getByRole('button', { name: 'Start Playback' }).click()
    await page.getByRole('slider', { name: 'Playback Delay' }).press('Home')
    await chooseVoice(voice)
  })

/** Syntheses wait here until the test lets them go. */
async function holdSyntheses(): Promise<Route[]> {
  const held: Route[] = []
  // A route that is neither fulfilled, continued nor aborted stays pending, so the client sees a
  // synthesis that is still under way. The list keeps the order of the requests.
  await page.route('**/tts/synthesize', (route) => void held.push(route))
  return held
}

async function letAnswer(route: Route): Promise<void> {
  // Makes the real request now and passes its response to the page, so the service does its work
  // only when the test allows it.
  await route.fulfill({ response: await route.fetch() })
}

it('speaks in the order of the sentences, whichever answers first or fails, and not after the end', async () => {
  stage.service.world.settings.speech = 'tones'
  const held = await holdSyntheses()
  await switchSpeechOn('Bruno')
  await startButton(page).click()
  // Three syntheses are pending at once, which is possible only because the client asks ahead of
  // what it is playing.
  await expect.poll(() => held.length, PATIENCE).toBeGreaterThanOrEqual(3)
  // The third sentence is answered first and the second fails. Nothing may be heard yet, since the
  // first is still open.
  await letAnswer(held[2]!)
  await held[1]!.abort()
  await page.getByText('TTS playback is temporarily unavailable').waitFor()
  expect(await heardClips()).toEqual([])
  await letAnswer(held[0]!)
  // The failed second sentence is left out; the third follows the first and does not wait for it.
  const expected = [SENTENCES[0], SENTENCES[2]].map((text) => ({ text, voice: 'Bruno' }))
  await expect.poll(heardMarks).toEqual(expected)

  await expect.poll(() => held.length, PATIENCE).toBeGreaterThanOrEqual(4)
  // The wait is set up before the task ends, because the request may be cancelled while endTask is
  // still running. It accepts only the fourth held request, the one in flight at the end.
  const abandoned = page.waitForEvent('requestfailed', (request) => request === held[3]!.request())
  await endTask(page)
  await abandoned
  expect(await heardMarks()).toEqual(expected)
  expect(visitor.problems).toEqual([])
})

it('says what was not heard yet in the new voice only', async () => {
  stage.service.world.settings.speech = 'tones'
  const held = await holdSyntheses()
  await switchSpeechOn('Bruno')
  await startButton(page).click()
  await expect.poll(() => held.length, PATIENCE).toBeGreaterThanOrEqual(2)
  // The second sentence is now ready in Bruno's voice but cannot play, because the first is still
  // held. It must be fetched again for Ava.
  await letAnswer(held[1]!)
  // The route added last is asked first, so new requests pass while the held ones stay unanswered.
  await page.route('**/tts/synthesize', (route) => route.continue())
  await inSpeechSettings(() => chooseVoice('Ava'))
  await expect
    .poll(async () => (await heardMarks()).slice(0, 2))
    .toEqual(SENTENCES.slice(0, 2).map((text) => ({ text, voice: 'Ava' })))
})

it('is quiet when a headset pauses a sentence, says so, and speaks again with the next', async () => {
  stage.service.world.settings.speech = 'tones'
  // Lets the first real clip start and then pauses it from outside the client, as a headset would.
  // Remembering its address leaves later clips alone, and sources other than a blob are passed
  // over.
  await page.addInitScript(`
    const play = HTMLMediaElement.prototype.play
    HTMLMediaElement.prototype.play = async function () {
      await play.call(this)
      if (window.pausedClip || !this.src.startsWith('blob:')) return
      window.pausedClip = this.src
      this.pause()
    }`)
  await page.reload()
  await switchSpeechOn('Bruno')
  await startButton(page).click()
  const notice = page.getByRole('status').filter({ hasText: 'Voice playback: Paused' })
  await notice.waitFor(PATIENCE)
  await expectAccessible(page, 'the notice of a paused voice')
  // The first sentence is the paused one, so the second and third are expected. Only the last two
  // clips are compared, because the interrupted one may have been heard in part.
  const expected = SENTENCES.slice(1, 3).map((text) => ({ text, voice: 'Bruno' }))
  await expect.poll(async () => (await heardMarks()).slice(-2), PATIENCE).toEqual(expected)
  expect(await notice.count()).toBe(0)
})

it('fetches the players only when they are wanted, and loses no press or sentence until they come', async () => {
  stage.service.world.settings.speech = 'tones'
  const held: Route[] = []
  let isHeld = true
  // The flag is read at each request. Clearing it lets later requests through, but those already
  // held must still be continued by hand.
  await page.route(findSpeechPlayer(), (route) => (isHeld ? void held.push(route) : route.continue()))
  // Waits until the network is quiet, so a player fetched during loading would already be in the
  // list.
  await page.reload({ waitUntil: 'networkidle' })
  expect(held).toEqual([])

  await switchSpeechOn('Mei')
  await startButton(page).click()
  // The second sentence is on the screen while the player is still held back, so at least two
  // sentences have to be kept for it.
  await readUntil(page, 0, SENTENCES[1]!)
  isHeld = false
  await held[0]!.continue()
  await expect
    .poll(async () => (await heardMarks()).slice(0, 2))
    .toEqual(SENTENCES.slice(0, 2).map((text) => ({ text, voice: 'Mei' })))
})

it('really speaks a sentence, with a band that moves over its words', async () => {
  await switchSpeechOn('Ava')
  await startButton(page).click()
  const band = page.locator('.tts-reading-active').first()
  await band.waitFor(PATIENCE)
  expect(await band.textContent()).toBe(SENTENCES[0])
  // Reads the number at the start of the style property and drops a unit, so "40%" gives 40. It
  // has to fall as the band moves on.
  const position = () =>
    band.evaluate((words) => Number.parseFloat(words.style.getPropertyValue('--tts-position')))
  const first = await position()
  await expect.poll(position, { interval: 20 }).toBeLessThan(first)
  await expectAccessible(page)
  await expect.poll(async () => (await heardClips()).length, PATIENCE).toBeGreaterThan(1)

  // A voice, unlike a tone, wanders in pitch.
  const [{ hertz }] = (await heardClips()) as [HeardClip]
  // Counts the different pitch readings within one clip; a steady tone would give only a few.
  expect(new Set(hertz).size).toBeGreaterThan(8)
  await endTask(page)
  // Taken after the end is complete. Waiting for the band to vanish also gives a clip that wrongly
  // plays on time to be noticed.
  const endedAt = Date.now()
  await expect.poll(() => page.locator('.tts-reading-active').count()).toBe(0)
  expect((await heardClips()).filter(({ lastHeardAt }) => lastHeardAt > endedAt)).toEqual([])
})

it('goes on with a sentence that the phone paused while the app was away', async () => {
  // Switched on before the page becomes a phone's; the choice has to outlast the reload below.
  await switchSpeechOn('Ava')
  await putIntoPhone(visitor.context, 'android')
  await visitor.context.addInitScript(`localStorage.setItem('privacy_agreed', 'true')`)
  await page.setViewportSize({ width: 390, height: 844 })
  // Keeps the player itself and not its address, so the test can follow its state later. The app
  // is marked as away before the pause, so the client meets the pause as one that happened in its
  // absence.
  await page.addInitScript(`
    const play = HTMLMediaElement.prototype.play
    HTMLMediaElement.prototype.play = async function () {
      await play.call(this)
      if (window.pausedClip || !this.src.startsWith('blob:')) return
      window.pausedClip = this
      fakePhone.app.setActive(false)
      this.pause()
    }`)
  await page.reload()
  await startButton(page).waitFor()
  await expectAccessible(page, 'the loudspeakers of a phone')
  await startButton(page).click()
  // Until the first clip has started there is no player to ask, and the optional access gives
  // undefined instead of an error.
  await expect.poll(() => page.evaluate('window.pausedClip?.paused'), PATIENCE).toBe(true)
  const paused = await page.evaluate<string>('pausedClip.src')
  await page.evaluate(() => fakePhone.app.setActive(true))
  // A new address in the same player shows that it got past the paused sentence and on to another
  // clip.
  await expect.poll(() => page.evaluate<string>('pausedClip.src'), PATIENCE).not.toBe(paused)
})

/*
 * Checks spoken translations and voice cloning by analysing the sound that the page plays. The
 * service speaks in tones, listenTo collects the clips, and readMark turns a clip's pitch back
 * into its voice and text. One stage serves all tests and its world is reset before each, while
 * arrive opens a new visitor and sets the variables that the helpers read, so it comes first in
 * every test. For cloning, the script in WATCHER keeps the recorder's tracks and the uploaded
 * sample on the window, where the tests can read them.
 */
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import { cloneOf } from '../local/service/areas/voiceClone'
import { wavFile } from '../local/service/sound'
import { readMark } from '../local/service/speech/markedTones'
import { expectAccessible } from './support/accessibility'
import { comeBack, loudspeaker, openSpeechSettings, startButton } from './support/journey'
import { type HeardClip, listenTo } from './support/listener'
import { putIntoPhone } from './support/phone'
import { openStage, openVisitor, type Stage, type Visitor } from './support/stage'
import { readTimeCode } from './support/timeCodedSound'

/**
 * Speech is heard only after a task has started, been translated and played, which takes longer
 * than the one second that expect.poll allows by default.
 */
const PATIENCE = { timeout: 30_000 }

/** Runs in the page: keeps the microphones that it opens and the sample that it uploads. */
const WATCHER = `
  window.sampleTracks = []
  const Recorder = MediaRecorder
  window.MediaRecorder = class extends Recorder {
    constructor(stream, options) {
      super(stream, options)
      sampleTracks.push(...stream.getTracks())
    }
  }
  const send = XMLHttpRequest.prototype.send
  XMLHttpRequest.prototype.send = function (body) {
    if (body instanceof FormData) window.uploaded = body.get('audio')
    send.call(this, body)
  }`

let stage: Stage
let visitor: Visitor
let page: Page
let heardClips: () => Promise<HeardClip[]>

// The void keeps the stage from being the hook's result, which Vitest would call as a cleanup if
// it were a function.
beforeAll(async () => void (stage = await openStage()))
afterAll(() => stage?.close())
// The tones are chosen after the reset, so they hold whatever settings the reset leaves.
beforeEach(() => {
  stage.service.world.reset()
  stage.service.world.settings.speech = 'tones'
})
afterEach(() => visitor.close())

/**
 * The listener and the watcher have to be in place before comeBack loads the client, because an
 * init script takes effect only in documents that load after it was added.
 */
async function arrive(microphone: 'granted' | 'refused' = 'granted'): Promise<void> {
  visitor = await openVisitor(stage, { microphone })
  page = visitor.page
  heardClips = await listenTo(page)
  await page.addInitScript(WATCHER)
  await comeBack(page, stage)
}

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const delay = () => page.getByRole('slider', { name: 'Playback Delay' })
/**
 * Lists the tracks in the order in which they were recorded, each as live or ended, so a test can
 * tell which microphone was released.
 */
const sampleTracks = () => page.evaluate<string[]>('sampleTracks.map((track) => track.readyState)')
/**
 * Sorts a copy and takes the upper middle: 1, 2, 3, 4 give 3. It needs at least one value.
 */
const median = (values: number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1]!
/**
 * Takes the median pitch of each clip, so a few stray readings don't matter, and returns the
 * newest mark. It is undefined until something was played, which lets a poll go on.
 */
const lastHeard = async () =>
  (await heardClips()).map(({ hertz }) => readMark(stage.service.world, median(hertz))).at(-1)

/**
 * A result of evaluate has to be serialisable, which a Blob is not. The sample therefore travels
 * as a data URL, and what follows the comma is its base64 content.
 */
async function uploadedFile(): Promise<Buffer> {
  const address = await page.evaluate<string>(`new Promise((resolve) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result)
    reader.readAsDataURL(uploaded)
  })`)
  return Buffer.from(address.split(',')[1]!, 'base64')
}

async function openRecordStep(): Promise<void> {
  await openSpeechSettings(page)
  await button('Voice clone').click()
  await page.getByRole('heading', { name: 'Voice clone instructions' }).waitFor()
  await expectAccessible(page, 'the instructions')
  await button('Confirm').click()
}

it('speaks with the voice and the delay that were chosen, also after a restart', async () => {
  await arrive()
  await openSpeechSettings(page)
  await button(/^Start Playback/).click()
  // The stand-in never stops talking: with any other delay nothing would be heard.
  await delay().click({ position: { x: 4, y: 16 } })
  await button('Select Voice: Ava').click()
  await expectAccessible(page, 'the voices')
  // The button is called Pause while the preview plays and Play again after it, so waiting for
  // both names shows that the preview started and ended.
  await button('Play voice preview: Mei').click()
  await button('Pause voice preview: Mei').waitFor()
  await button('Play voice preview: Mei').waitFor()
  expect(await page.getByText('Failed to load').count()).toBe(0)
  await page.getByRole('radio', { name: 'Bruno' }).click()

  await page.reload()
  await openSpeechSettings(page)
  await button('Select Voice: Bruno').waitFor()
  // The click near the left end of the slider chose this value before the reload.
  expect(await delay().getAttribute('aria-valuetext')).toBe('Instant')
  await page.keyboard.press('Escape')
  await startButton(page).click()
  await expect.poll(lastHeard, PATIENCE).toMatchObject({ voice: 'Bruno' })
  expect(visitor.problems).toEqual([])
})

it('speaks one language of a multilingual task, in the voice of that language', async () => {
  await arrive()
  await button('EN ZH').click()
  await page.getByRole('button', { name: 'Multilingual' }).click()
  await page.keyboard.press('Escape')
  await openSpeechSettings(page)
  // The delay has to go down here too, or the endless talk would leave nothing to hear.
  await delay().press('ArrowLeft')
  await button('zh Ava').click()
  await page.getByRole('switch', { name: 'Start Broadcast: Japanese' }).click()
  await button('Japanese: Ava').click()
  await expectAccessible(page, 'the voices by language')
  await page.getByRole('radio', { name: 'Mei' }).click()
  // Mei was chosen for Japanese alone, so Chinese has to keep Ava.
  await button('Chinese: Ava').waitFor()
  await startButton(page).click()
  await button('Start').click()
  // Hiragana occurs in Japanese and not in Chinese text, so the match shows which of the languages
  // is spoken.
  await expect
    .poll(lastHeard, PATIENCE)
    .toEqual({ voice: 'Mei', text: expect.stringMatching(/\p{Script=Hiragana}/u) })
})

it('clones a voice from the microphone, speaks with it, and forgets it', { timeout: 120_000 }, async () => {
  await arrive()
  await openRecordStep()
  await button('Start recording').click()
  await button('Stop recording').click()
  await page.getByText('Audio is too short.').waitFor()
  await expectAccessible(page, 'the recording')
  // The refused stop leaves the recording running, so the test waits on the same one. The pattern
  // takes 0:11 to 0:59 and not 0:10, which leaves the sample longer than ten seconds.
  await page.getByText(/^0:(1[1-9]|[2-5]\d)$/).waitFor()
  await button('Stop recording').click()
  await button('Play preview').click()
  // A single ended track means that the early stop opened no second microphone and that the final
  // one released the first.
  expect(await sampleTracks()).toEqual(['ended'])
  await expect.poll(async () => (await heardClips()).length).toBe(1)

  await button('Next').click()
  await page.getByRole('heading', { name: 'Learning voice' }).waitFor()
  await expectAccessible(page, 'the learning')
  await expect
    .poll(lastHeard, PATIENCE)
    .toEqual({ voice: 'Clone', text: expect.stringContaining('Esta es mi voz') })
  await expectAccessible(page, 'the preview')

  const file = await uploadedFile()
  // The 44 bytes of the header must equal those that wavFile writes for the same samples at 24
  // kHz.
  expect(file.subarray(0, 44)).toEqual(wavFile(file.subarray(44), 24_000).subarray(0, 44))
  // At 24,000 samples of two bytes, a second takes 48,000 bytes.
  expect((file.length - 44) / 48_000).toBeGreaterThan(10)
  // The microphone's pitch rises by 100 Hz a second. Read as 16 kHz, 24 kHz sound rises by 4/9 of that.
  const times = readTimeCode(file)
  // Pairs each reading with the one before it and skips a pair in which either is missing: 5, 6,
  // nothing, 8 give the single rise 1.
  const rises = times.slice(1).flatMap((time, at) => (time && times[at] ? [time - times[at]] : []))
  expect(rises.length).toBeGreaterThan(20)
  // Read at 16 kHz, the sound has 2/3 of its pitch and lasts 3/2 as long, so its rise is 2/3 of
  // 2/3, or 4/9. One digit of precision allows a difference of less than 0.05.
  expect(median(rises) / 0.128).toBeCloseTo(4 / 9, 1)

  await button('Confirm').click()
  // Nobody pressed the loudspeaker: confirming the clone has to switch the playback on.
  await expect.poll(() => loudspeaker(page).getAttribute('aria-label')).toBe('Voice playback: on')
  await openSpeechSettings(page)
  await delay().press('ArrowLeft')
  await startButton(page).click()
  const chinese = expect.stringMatching(/\p{Script=Han}/u)
  await expect.poll(lastHeard, PATIENCE).toEqual({ voice: 'Clone', text: chinese })

  // The task is still running, so the reset must change the voice of the speech that follows, from
  // the clone to Ava, in the same language.
  await openSpeechSettings(page)
  await button('Reset Voice clone').click()
  await button('Reset').waitFor()
  await expectAccessible(page, 'the reset')
  await button('Reset').click()
  await expect.poll(lastHeard, PATIENCE).toEqual({ voice: 'Ava', text: chinese })
  // With the clone gone, the button has to lead to the instructions again.
  await openRecordStep()
  expect(visitor.problems).toEqual([])
})

it('uses a clone that was made on another device, in place of asking for a new one', async () => {
  await arrive()
  const [id] = stage.service.world.users.keys()
  // The clone is set in the service alone, so the page can learn of it only from there.
  cloneOf(stage.service.world, { id: id!, region: 'global' }).hasClone = true
  const settings = await openSpeechSettings(page)
  // Reset becomes enabled once the page knows of the clone. Pressing Voice clone before that could
  // still open the instructions.
  await button('Reset Voice clone').and(page.locator('[aria-disabled=false]')).waitFor()
  await button('Voice clone').click()
  await settings.getByRole('button', { name: 'Voice clone', exact: true, pressed: true }).waitFor()
})

it('says when the microphone is refused, records once it is allowed, and closes it on leaving', async () => {
  await arrive('refused')
  await openRecordStep()
  const dialog = page.getByRole('dialog', { name: 'Voice clone' })
  await button('Start recording').click()
  await dialog.getByText('Microphone permission is required').waitFor()
  await expectAccessible(page, 'the refusal')

  await visitor.context.grantPermissions(['microphone'])
  await button('Start recording').click()
  await button('Stop recording').waitFor()
  // The refused attempt left no track, because a recorder is made only once there is a stream.
  expect(await sampleTracks()).toEqual(['live'])
  await button('Back').click()
  await button('Confirm').click()
  await button('Start recording').click()
  await button('Stop recording').waitFor()
  // Back must release the first microphone, and the new recording opens a second. Closing the
  // dialog then has to release that one too.
  expect(await sampleTracks()).toEqual(['ended', 'live'])
  await dialog.getByRole('button', { name: 'Close' }).click()
  expect(await sampleTracks()).toEqual(['ended', 'ended'])
})

it('hands the sample to the player of a phone', { timeout: 120_000 }, async () => {
  await arrive()
  await putIntoPhone(visitor.context, 'android', ['mobile_native_audio'])
  // Both scripts of the context take effect with the reload below, so the client starts inside the
  // phone with the agreement already stored.
  await visitor.context.addInitScript(`localStorage.setItem('privacy_agreed', 'true')`)
  await page.setViewportSize({ width: 390, height: 844 })
  await page.reload()
  await openRecordStep()
  await button('Start recording').click()
  await page.getByText(/^0:1\d$/).waitFor()
  await button('Stop recording').click()
  await button('Play preview').click()
  // The preview has to reach the phone's own player, and only once for one press.
  await expect.poll(() => page.evaluate(() => fakePhone.mobileAudio.callsOf('play').length)).toBe(1)
  expect(visitor.problems).toEqual([])
})

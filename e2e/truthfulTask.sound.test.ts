/*
 * Runs a translation in a browser against a local service, disturbs the page, the line or the
 * login, and compares what the user was told with what the service received. One stage serves all
 * tests, while each test gets a fresh visitor whose task is already running when the test begins.
 * A test then causes its disturbance, watches the page, and reads the service's count of sound or
 * its recording. Notices gather in `told` as they appear, so comparing that list checks their
 * order and number as well as their wording.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import type { Page } from 'playwright-core'
import type { Faults } from '../local/service/faults'
import { sleep } from '../src/shared/util/time'
import { expectAccessible } from './support/accessibility'
import { answerSignIn, comeBack, endTask, readUntil, startButton } from './support/journey'
import { MISSED_SPEECH } from './support/line'
import { openStage, openVisitor, type Stage, type Visitor } from './support/stage'
import { cause, listTasks, receivedSound } from './support/tasks'
import { compareSound, FRAME_SECONDS } from './support/timeCodedSound'

const SPEECH_LOST = /may be missing from the translation/
const RESTORED = 'Network restored, translation resumed'
/** Well beyond the first try of a reconnection. */
const RECONNECTION_MS = 5000

let stage: Stage
let visitor: Visitor
let page: Page
/** Every notice and banner that has appeared since the task began to run, however briefly. */
let told: string[]

beforeAll(async () => {
  stage = await openStage()
})
// The stage is undefined if opening it failed, and closing must not hide that error behind
// another.
afterAll(() => stage?.close())
beforeEach(async () => {
  stage.service.world.reset()
  visitor = await openVisitor(stage)
  page = visitor.page
  await comeBack(page, stage)
  await startButton(page).click()
  await readUntil(page, 0, 'Good morning')
  told = await noteNotices()
})
afterEach(() => visitor.close())

/**
 * Answers with a live list: the page goes on pushing into it through the exposed function after
 * this has returned.
 */
async function noteNotices(): Promise<string[]> {
  const notices: string[] = []
  await page.exposeFunction('noteNotice', (text: string) => {
    // How long the catching up takes depends on the machine.
    if (!text.includes('uploading slowly')) notices.push(text)
  })
  // Notices already on the page go into `seen` first and are not reported. The set holds elements,
  // not texts, so a banner that later changes its wording counts once, with the text it had when
  // found.
  await page.evaluate(`{
    const find = () => document.querySelectorAll('.el-message, .warning-banner')
    const seen = new Set(find())
    new MutationObserver(() => {
      for (const notice of find()) {
        if (!seen.has(notice)) noteNotice(notice.textContent.trim())
        seen.add(notice)
      }
    }).observe(document.body, { childList: true, subtree: true })
  }`)
  return notices
}

/**
 * Takes the first row of the service's list. Without a task it answers undefined, and reading a
 * field of that throws.
 */
const theTask = async () => (await listTasks(stage.service))[0]!

it('keeps sending while the page is frozen for three seconds', async () => {
  const before = await theTask()
  // Not awaited yet: the loop blocks the page's main thread while the test goes on asking the
  // service.
  const frozen = page.evaluate(() => {
    const end = performance.now() + 3000
    while (performance.now() < end);
  })
  // The 2.9 s limit runs out before the 3 s freeze does, so over two seconds of sound must arrive
  // while the page is still blocked. Sound sent only after the thaw would come too late.
  await expect
    .poll(async () => (await theTask()).audioMs - before.audioMs, { timeout: 2900 })
    .toBeGreaterThan(2000)
  await frozen
  await endTask(page)
  const sound = compareSound(await receivedSound(stage.service, before.id))
  expect(sound.brokenEdges).toBe(0)
  // Two frames are 2 × 0.128 = 0.256 s.
  expect(sound.missingSeconds).toBeLessThan(2 * FRAME_SECONDS)
})

it('sends no further sound when the line breaks while pausing', async () => {
  // 1006 is the WebSocket code for a connection that ended without a closing handshake.
  await cause(stage.service, { answer: { to: 'pause', close: 1006 } })
  await page.getByRole('button', { name: 'Pause Translation' }).click()
  const resume = page.getByRole('button', { name: 'Resume Translation' })
  await resume.waitFor()
  const { audioMs } = await theTask()
  await sleep(RECONNECTION_MS)
  // The same `audioMs` after five seconds shows that nothing more was sent, and `connected` that
  // no line was opened again just to stay paused.
  expect(await theTask()).toMatchObject({ audioMs, strayAudioMs: 0, connected: false })
  expect(told).toEqual(['Translation paused'])

  await resume.click()
  await expect.poll(async () => (await theTask()).audioMs, { timeout: 20_000 }).toBeGreaterThan(audioMs)
})

it('can be paused during an outage, and then keeps nothing of what is said', async () => {
  await cause(stage.service, { drop: true, refuse: 1006 })
  const { id, audioMs } = await theTask()
  await page.getByText(/reconnecting.*1/).waitFor()
  await page.getByRole('button', { name: 'Pause Translation' }).click()
  await sleep(RECONNECTION_MS)
  expect(await theTask()).toMatchObject({ audioMs, connected: false })

  await page.getByRole('button', { name: 'Resume Translation' }).click()
  // The clock of the sound can show a gap only if there is sound on both sides of it, so the
  // recording has to grow by two seconds after the pause.
  await expect
    .poll(async () => (await theTask()).audioMs, { timeout: 20_000 })
    .toBeGreaterThan(audioMs + 2000)
  const { missingSeconds } = compareSound(await receivedSound(stage.service, id))
  // Speech kept during the pause and sent later would let the clock run on evenly, with about 0 s
  // missing. A jump of more than 5 s shows that it was dropped.
  expect(missingSeconds).toBeGreaterThan(RECONNECTION_MS / 1000)
})

it('loses no speech in an outage that outlasts the first try', async () => {
  await cause(stage.service, { drop: true, refuse: 1006 })
  const { id, audioMs } = await theTask()
  await page.getByText(/reconnecting/).waitFor()
  await expectAccessible(page, 'the reconnecting banner')
  // Six seconds beyond the count at the break take the recording past the outage, where a loss
  // would show as a jump.
  await expect
    .poll(async () => (await theTask()).audioMs, { timeout: 30_000 })
    .toBeGreaterThan(audioMs + 6000)
  expect(told).toEqual(['Network unstable, reconnecting…', RESTORED])
  // A frame may have been in the line when it was cut.
  expect(compareSound(await receivedSound(stage.service, id)).missingSeconds).toBeLessThan(0.5)
  expect(await page.getByText(MISSED_SPEECH).count()).toBe(0)
  await endTask(page)
})

// The waits inside can take 50 s and then 20 s, hence the longer timeout for the whole test.
it.each<[string, Faults]>([
  ['an outage longer than what is kept', { drop: true, answer: { to: 'resume', delayMs: 10_000 } }],
  ['a line that has died without a word', { stall: true }],
])('tells of speech that was lost in %s', { timeout: 90_000 }, async (_name, faults) => {
  await cause(stage.service, faults)
  const { audioMs } = await theTask()
  await page.getByText(SPEECH_LOST).waitFor({ timeout: 50_000 })
  await expectAccessible(page, 'the notice of lost speech')
  // A loss must not end the task: new sound has to reach the service after the notice.
  await expect
    .poll(async () => (await theTask()).audioMs, { timeout: 20_000 })
    .toBeGreaterThan(audioMs + 1000)
  expect(told).toEqual(['Network unstable, reconnecting…', expect.stringMatching(SPEECH_LOST)])
  for (const panel of await page.getByRole('log').all()) await panel.getByText(MISSED_SPEECH).waitFor()
})

it('keeps what was said when the login is revoked during a task, and leads to the record after the sign-in', async () => {
  // By then the first sentence is finished, and so in the record.
  await readUntil(page, 1, '早上好')
  // The words have to outlive the session twice: they stay on the page while the user is logged
  // out, and are found again in the records after the sign-in.
  await cause(stage.service, { revokeSessions: true })
  const notice = page.getByText('text is in your meeting records.')
  await notice.waitFor()
  await expect.poll(theTask).toMatchObject({ connected: false })
  await page.getByText('Good morning').waitFor()
  await expectAccessible(page, 'the text of an expired session')
  expect(told).toEqual([expect.stringContaining('You were logged out on this device')])

  await page.getByRole('button', { name: 'Login', exact: true }).click()
  await answerSignIn(page, { again: true })
  await page.getByRole('button', { name: 'Meeting Records' }).click()
  await page.locator('.detail-pane').getByText('Good morning').first().waitFor()
  await page.locator('[data-records-route-surface] > header').getByRole('button', { name: 'Close' }).click()
  await startButton(page).waitFor()
  expect(await notice.count()).toBe(0)
})

it.each<[string, Faults]>([
  ['the socket', { answer: { to: 'start', close: 4401 } }],
  ['a request', { http: { path: '/realtime/resolve', status: 401 } }],
])('says once that the login expired when %s refuses it at a start', async (_name, faults) => {
  // The setup has already started a task, and the refusal has to meet a new start.
  await endTask(page)
  await cause(stage.service, faults)
  // Emptied in place, because the page pushes into this very array. A new one assigned to `told`
  // would stay empty.
  told.length = 0
  await startButton(page).click()
  await page.getByRole('dialog', { name: 'Welcome to Vavuze ZI' }).waitFor()
  // The whole list is compared, so a second notice for the same refusal fails the test.
  expect(told).toEqual(['Login expired, please login again'])
})

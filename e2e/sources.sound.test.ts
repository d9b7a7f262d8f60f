/*
 * Checks that the right sound reaches the service while audio sources come and go: a microphone
 * that is unplugged or refused, and computer sound that is shared, cancelled or stopped. Calling
 * arrive fills the shared visitor, page and devices, and startTask goes on from there to a running
 * translation. The proof is taken at the service, where the sound received for the task is read
 * back as time codes that must keep growing.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import type { Page } from 'playwright-core'
import { expectAccessible } from './support/accessibility'
import { scriptDevices, type ScriptedDevices } from './support/devices'
import { readUntil, signIn, startButton } from './support/journey'
import { openStage, openVisitor, type Stage, type Visitor } from './support/stage'
import { listTasks, receivedSound } from './support/tasks'
import { compareSound, readTimeCode } from './support/timeCodedSound'

/** One second of sound. */
const HEARD_FRAMES = 8

let stage: Stage
let visitor: Visitor
let page: Page
let devices: ScriptedDevices
beforeAll(async () => {
  stage = await openStage()
})
afterAll(() => stage?.close())
beforeEach(() => stage.service.world.reset())
// No hook opens a visitor, so every test has to call arrive or startTask; otherwise this would
// close the previous visitor again.
afterEach(() => visitor.close())

async function arrive(microphone: 'granted' | 'refused' = 'granted'): Promise<void> {
  visitor = await openVisitor(stage, { microphone })
  page = visitor.page
  // The scripted devices must be in place before the client loads, because it already deals with
  // the microphone on arrival, as the test of a refused one shows.
  devices = await scriptDevices(page)
  await page.goto(stage.client.url)
}

async function startTask(): Promise<void> {
  await arrive()
  await startTaskHere()
}

/**
 * Kept apart from startTask for a test that has to change the page and reload it between arriving
 * and starting.
 */
async function startTaskHere(): Promise<void> {
  await signIn(page)
  await startButton(page).click()
  await readUntil(page, 0, 'Good morning')
}

/**
 * Relies on the reset before each test and on no test starting more than one task. With an empty
 * list the result is undefined, despite the assertion.
 */
const task = async () => (await listTasks(stage.service))[0]!
const button = (name: string) => page.getByRole('button', { name })
const computerSound = () => page.getByRole('checkbox', { name: 'Computer Audio' })
const openSources = () => page.locator('.audio-source').click()

/** The scripted share is silent, so whatever has a pitch is the microphone. */
async function expectMicrophoneToArrive(): Promise<void> {
  const { id } = await task()
  const countHeard = async (): Promise<number> =>
    readTimeCode(await receivedSound(stage.service, id)).filter((second) => second !== null).length
  const before = await countHeard()
  // Counts from what had arrived at the time of the call, so earlier sound proves nothing: with 20
  // pitched frames before, at least 29 are needed.
  await expect.poll(countHeard).toBeGreaterThan(before + HEARD_FRAMES)
}

it('pauses and tells when the microphone is gone for good, and resumes once it is back', async () => {
  await startTask()
  await devices.unplugMicrophone()
  await page.getByText('Audio interrupted. Recovering').waitFor()
  const dialog = page.getByRole('dialog', { name: 'Audio input interrupted' })
  await dialog.getByText('The audio source is no longer available').waitFor()
  // Read at the service: the task must be paused there, not merely shown so on the page, and not
  // ended, since it is resumed below.
  expect((await task()).state).toBe('paused')
  await expectAccessible(page, 'the notice of a lost microphone')

  await dialog.getByRole('button', { name: 'Got it' }).click()
  await devices.plugMicrophoneIn()
  await button('Resume Translation').click()
  await expectMicrophoneToArrive()
})

/** As in Firefox. Runs in the page, before the client. */
function refuseOtherRates(): void {
  // The browser's own method is kept, because the replacement still needs it for the other rates.
  const connect = AudioContext.prototype.createMediaStreamSource
  AudioContext.prototype.createMediaStreamSource = function (stream) {
    // Only a context at 16 kHz refuses the stream, so the client has to capture at another rate
    // and convert the sound itself.
    if (this.sampleRate === 16_000) throw new DOMException('Different sample-rate', 'NotSupportedError')
    return connect.call(this, stream)
  }
}

it('sends the microphone where the browser only captures at the rate of the device', async () => {
  await arrive()
  // An init script takes effect at the next load. The client was already loaded by arrive, hence
  // the reload before the task starts.
  await page.addInitScript(refuseOtherRates)
  await page.reload()
  await startTaskHere()
  await expectMicrophoneToArrive()
  const { id } = await task()
  expect(compareSound(await receivedSound(stage.service, id)).brokenEdges).toBe(0)
})

it('sends the microphone while the picker is open, after a cancel, and after the share has ended', async () => {
  await startTask()
  await openSources()
  await computerSound().click()
  // The picker is open and unanswered at this point; waiting for the choice must not hold up the
  // microphone.
  await expectMicrophoneToArrive()
  await devices.answerPicker('cancel')
  await expect.poll(() => computerSound().isChecked()).toBe(false)
  await expectMicrophoneToArrive()

  await computerSound().click()
  await devices.answerPicker('share')
  await page.getByText('System audio enabled').waitFor()
  await expectMicrophoneToArrive()

  await devices.stopSharing()
  await page.getByText('Sharing has ended').waitFor()
  await expectMicrophoneToArrive()
  // One picker was cancelled and one was answered. The end of the share must not have opened a
  // third.
  expect(await devices.countPickers()).toBe(2)
})

it('starts with the microphone after a share has ended, and opens no picker', async () => {
  await arrive()
  await signIn(page)
  await openSources()
  await computerSound().click()
  await devices.answerPicker('share')
  await page.getByText('System audio enabled').waitFor()
  await devices.stopSharing()
  await page.getByText('Sharing has ended').waitFor()
  expect(await computerSound().isChecked()).toBe(false)

  await page.keyboard.press('Escape')
  await startButton(page).click()
  await readUntil(page, 0, 'Good morning')
  await expectMicrophoneToArrive()
  expect(await devices.countPickers()).toBe(1)
})

it('names the permission of a refused microphone, on arrival and at Start', async () => {
  await arrive('refused')
  const refusal = page.getByText('Microphone permission is required')
  await refusal.waitFor()
  await signIn(page)
  // The first notice has to be gone before Start is pressed, or the wait below would be satisfied
  // by the old one.
  await refusal.waitFor({ state: 'detached' })
  await startButton(page).click()
  await refusal.waitFor()
  // The refusal comes before anything is created at the service, so no empty task is left behind.
  expect(await listTasks(stage.service)).toEqual([])
})

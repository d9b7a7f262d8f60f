import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { LOCAL_SIGN_IN_CODE } from '../local/service/areas/signIn'
import { wavFile } from '../local/service/sound'
import { expectAccessible } from './support/accessibility'
import { openDesktop, type DesktopVisitor } from './support/desktop'
import { endTaskAtRecord, goToRecords, openSettings, readUntil, signIn, startButton } from './support/journey'
import { openStage, type Stage } from './support/stage'
import { listTasks, receivedSound } from './support/tasks'
import { compareSound, FRAME_SECONDS, readTimeCode } from './support/timeCodedSound'

let stage: Stage
let visitor: DesktopVisitor
let page: Page
let userData: string
beforeEach(async () => {
  stage = await openStage()
  userData = await mkdtemp(join(stage.folder, 'user-'))
})
afterEach(async () => {
  await visitor?.close()
  await stage?.close()
})

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const panel = () => page.getByRole('region', { name: 'Recordings' })
const row = () => panel().getByRole('listitem')
const player = () => page.getByRole('region', { name: 'Recording player' })
const position = async () => Number(await player().getByRole('slider').inputValue())
const heardSeconds = async () => ((await listTasks(stage.service))[0]?.audioMs ?? 0) / 1000

async function openSignedIn(environment?: Record<string, string>): Promise<void> {
  visitor = await openDesktop(stage, { userData, environment })
  page = visitor.page
  await signIn(page)
  await expect.poll(() => page.evaluate('JSON.parse(localStorage.auth).user')).not.toBeNull()
  await page.evaluate(`desktopAPI.recordingStorage.setAutoSave(
    { userId: JSON.parse(localStorage.auth).user.id, region: 'global' }, true)`)
}

async function speakFor(seconds: number): Promise<void> {
  await startButton(page).click()
  await expect.poll(heardSeconds, { timeout: 30_000 }).toBeGreaterThan(seconds)
}

async function endAtRecordings(): Promise<void> {
  await endTaskAtRecord(page)
  await button('Recordings').click()
  await row().getByRole('button', { name: 'Play', disabled: false }).waitFor()
}

async function libraryFiles(): Promise<string[]> {
  const entries = await readdir(join(userData, 'recordings'), { recursive: true, withFileTypes: true })
  return entries.filter((entry) => entry.isFile()).map(({ name }) => name)
}

const soundFiles = async () =>
  (await libraryFiles()).map(extname).filter((type) => ['.wav', '.m4a'].includes(type))

/** Exports the recording, and lets the browser decode the file. */
async function exportedSound(): Promise<Buffer> {
  const target = join(stage.folder, 'exported.m4a')
  visitor.desktop.answerSaveDialog = () => target
  await row().getByRole('button', { name: 'Export recording' }).click()
  await expect.poll(() => readdir(stage.folder), { timeout: 20_000 }).toContain('exported.m4a')
  const samples = await page.evaluate(
    async (base64) => {
      const { buffer } = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0))
      const sound = await new OfflineAudioContext(1, 1, 16_000).decodeAudioData(buffer)
      return Array.from(sound.getChannelData(0), (value) => Math.round(value * 32_767)).join()
    },
    await readFile(target, 'base64'),
  )
  return wavFile(Buffer.from(Int16Array.from(samples.split(','), Number).buffer))
}

it.each([
  { model: 'Dorvin', asrModel: '1.1', way: 'through the worker' },
  { model: 'Quessa', asrModel: '1.1B2', way: 'through the page' },
])('keeps all that was said, from the first frame, $way', async ({ model, asrModel }) => {
  await openSignedIn()
  if (model !== 'Dorvin') {
    await button('EN ZH').click()
    await button(/Dorvin/).click()
    await page.getByText(model).click()
    await button('Confirm').click()
  }
  await speakFor(5)
  expect(await listTasks(stage.service)).toMatchObject([{ start: { asrModel } }])
  await endAtRecordings()
  await expect.poll(soundFiles, { timeout: 20_000 }).toEqual(['.m4a'])

  const exported = await exportedSound()
  const [task] = await listTasks(stage.service)
  const received = await receivedSound(stage.service, task!.id)
  // Each frame tells which moment of the spoken file it is: one that is lost or doubled shifts all after it.
  const kept = readTimeCode(exported)
  const sent = readTimeCode(received)
  const shifts = sent.flatMap((time, frame) => (time === null ? [] : [Math.abs(time - (kept[frame] ?? 0))]))
  expect(kept.length).toBeGreaterThanOrEqual(sent.length)
  expect(shifts.length).toBeGreaterThan(30)
  expect(shifts.filter((shift) => shift > FRAME_SECONDS / 2).length).toBeLessThan(3)
  expect(compareSound(exported).missingSeconds - compareSound(received).missingSeconds).toBeLessThan(
    FRAME_SECONDS,
  )
  expect(visitor.problems).toEqual([])
})

it('lists, plays, seeks and deletes a recording, and shows it to nobody else', async () => {
  await openSignedIn()
  await speakFor(8)
  await endAtRecordings()
  await expect.poll(soundFiles, { timeout: 20_000 }).toEqual(['.m4a'])
  await expectAccessible(page, 'the recordings')

  await row().getByRole('button', { name: 'Play' }).click()
  await expect.poll(position).toBeGreaterThan(0.3)
  await player().getByRole('button', { name: 'Pause' }).click()
  await player().locator('path.played').waitFor({ state: 'attached' })
  await expectAccessible(page, 'the player')
  const { width } = (await player().getByRole('slider').boundingBox())!
  await player()
    .getByRole('slider')
    .click({ position: { x: width * 0.8, y: 16 } })
  const sought = await position()
  expect(sought).toBeGreaterThan(6)
  await player().getByRole('button', { name: 'Play', exact: true }).click()
  await expect.poll(position).not.toBe(sought)
  expect(await position()).toBeGreaterThan(sought - 0.1)
  await expect.poll(() => player().getAttribute('data-playback-phase'), { timeout: 10_000 }).toBe('ended')

  await row().getByRole('button', { name: 'Open linked record' }).click()
  await page.getByText('Good morning, everyone').first().waitFor()
  await becomeUser('grace@example.com')
  await panel().getByText('No recordings to show').waitFor()
  expect(await page.evaluate('window.sawRecording')).toBe(false)
  await expectAccessible(page, 'no recordings')

  await becomeUser('ada@example.com')
  await button('Select').click()
  await panel().getByRole('checkbox', { name: 'Select all' }).check()
  await expectAccessible(page, 'selecting')
  await button('Delete').click()
  await expectAccessible(page, 'the confirmation')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await panel().getByText('No recordings to show').waitFor()
  expect(await libraryFiles()).toEqual(['preferences.json'])
  expect(visitor.problems).toEqual([])
}, 120_000)

it('leaves nothing of a deleted account, not even of the meeting that ends with it', async () => {
  await openSignedIn()
  await speakFor(2)
  expect(await soundFiles()).toEqual(['.wav'])
  await openSettings(page)
  await button('Delete account').click()
  await page.getByRole('textbox', { name: 'Verification code' }).fill(LOCAL_SIGN_IN_CODE)
  await button('Delete').click()
  await button('Read and agree').click()
  await page.getByText('The local recordings on this device are deleted, too.').waitFor()
  // The last question takes no press at once.
  await page.waitForTimeout(1100)
  await button('Confirm').click()
  await button('Sign Up/In').waitFor({ timeout: 20_000 })
  await expect.poll(libraryFiles).toEqual(['preferences.json'])
})

/** Ends at the new user's recordings, and notes whether any was drawn on the way, however briefly. */
async function becomeUser(address: string): Promise<void> {
  await page
    .locator('[data-records-route-surface] > header')
    .getByRole('button', { name: /Close|Back/ })
    .last()
    .click()
  await button('Profile').click()
  await button('Log out').click()
  await page.getByRole('dialog', { name: 'Logout' }).getByRole('button', { name: 'Exit' }).click()
  await signIn(page, { address, again: true })
  await page.evaluate(`window.sawRecording = false
    new MutationObserver(() => {
      if (document.querySelector('.recording-row, [data-recording-player]')) window.sawRecording = true
    }).observe(document.body, { childList: true, subtree: true })`)
  await goToRecords(page)
  await button('Recordings').click()
}

/** Opens the shell on a disk that is full, or whose records somebody holds, while the folder has a file of that name. */
async function openOnBadDisk(): Promise<void> {
  const patch = join(stage.folder, 'badDisk.cjs')
  await writeFile(
    patch,
    `const fs = require('node:fs')
    const { rename, statfs } = fs.promises
    const is = (name) => fs.existsSync(${JSON.stringify(stage.folder)} + '/' + name)
    fs.promises.statfs = async (path) => ({ ...(await statfs(path)), ...(is('full') && { bavail: 1 }) })
    fs.promises.rename = async (from, to) => {
      if (is('held')) throw Object.assign(new Error('EPERM: ' + to), { code: 'EPERM' })
      return rename(from, to)
    }
    require('node:module').syncBuiltinESMExports()`,
  )
  await openSignedIn({ NODE_OPTIONS: `--require ${JSON.stringify(patch)}` })
}
const spoilDisk = (how: 'full' | 'held') => writeFile(join(stage.folder, how), '')

it('loses nothing to records that are held, a disk that is full for a while, and a reload', async () => {
  await openOnBadDisk()
  const info = () =>
    page.evaluate<{ activeCount: number; usedBytes: number }>(`desktopAPI.recordingStorage.info(
      { userId: JSON.parse(localStorage.auth).user.id, region: 'global' })`)
  await speakFor(2)
  await spoilDisk('held')
  await expect.poll(heardSeconds, { timeout: 30_000 }).toBeGreaterThan(14)
  expect(await info()).toMatchObject({ activeCount: 1 })

  await spoilDisk('full')
  await page.getByText('Less than 1 GB of disk space remains').waitFor({ timeout: 30_000 })
  expect(await info()).toMatchObject({ activeCount: 0 })
  await rm(join(stage.folder, 'full'))
  await expect.poll(info, { timeout: 15_000 }).toMatchObject({ activeCount: 1 })
  const again = await heardSeconds()
  await expect.poll(heardSeconds).toBeGreaterThan(again + 2)

  await page.reload()
  await startButton(page).waitFor()
  const { usedBytes } = await info()
  expect(usedBytes / 32_000).toBeGreaterThan((await heardSeconds()) - 0.3)
}, 120_000)

it('stops recording when the disk is full, says so, and goes on translating', async () => {
  await openOnBadDisk()
  await speakFor(2)
  await spoilDisk('full')
  await page.getByText('Less than 1 GB of disk space remains').waitFor({ timeout: 30_000 })
  const atNotice = await heardSeconds()
  await expect.poll(heardSeconds, { timeout: 20_000 }).toBeGreaterThan(atNotice + 3)
  await readUntil(page, 0, 'Good morning, everyone')

  await endAtRecordings()
  await row().getByRole('button', { name: 'Play' }).click()
  await expect.poll(position).toBeGreaterThan(0.3)
  const keptSeconds = Number(await player().getByRole('slider').getAttribute('max'))
  expect(keptSeconds).toBeGreaterThan(2)
  expect(keptSeconds).toBeLessThan(atNotice + 2)
})

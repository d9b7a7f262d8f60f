/*
 * Tries settings of the desktop application whose effect lies outside the page: native sound that
 * reaches the service, and recordings that are written to disk. Each test opens its own window
 * through `arriveAtDesktop`, which sets the shared `visitor` and `page`, so `button` and
 * `startTask` can be used only after it. What the interface claims is compared with the sound
 * received by the service or with the files in the user's folder.
 */
import { mkdtemp, readdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { wavFile } from '../local/service/sound'
import { expectAccessible } from './support/accessibility'
import { openDesktop } from './support/desktop'
import { endTask, signIn, startButton } from './support/journey'
import { openSettingsPage } from './support/settingsPage'
import { openStage, type Stage, withMicrophone } from './support/stage'
import { listTasks, receivedSound } from './support/tasks'
import { readTimeCode } from './support/timeCodedSound'

const SILENCE_BYTES = 32_000 * 30
const HEARD_FRAMES = 8

let stage: Stage
let visitor: { page: Page; problems: string[]; close(): Promise<void> }
let page: Page
beforeEach(async () => {
  stage = await openStage()
})
afterEach(async () => {
  await visitor?.close()
  await stage?.close()
})

const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * Undefined as long as no task exists, which `startTask` counts on.
 */
const lastTask = async () => (await listTasks(stage.service)).at(-1)

/**
 * The handler is in place before signing in and stays with the page through a reload. It
 * dispatches the click directly, without waiting for the button to be reachable by the mouse.
 */
async function arriveAtDesktop(options: Parameters<typeof openDesktop>[1]): Promise<void> {
  visitor = await openDesktop(stage, options)
  page = visitor.page
  // A silent computer is remarked on a while after the start, whatever is open then.
  await page.addLocatorHandler(page.getByRole('dialog', { name: /^No Computer Audio/ }), (notice) =>
    notice.getByRole('button', { name: 'Got it' }).dispatchEvent('click'),
  )
  await signIn(page)
}

/**
 * Knows the new task by an id that differs from the last one; before the first task that is
 * undefined, so any id will do. It returns with the task still running, once the service has more
 * than `seconds` of its sound: 1.5 waits for over 1500 ms, 0 for any sound at all.
 */
async function startTask(seconds: number): Promise<void> {
  const before = (await lastTask())?.id
  await startButton(page).click()
  await expect.poll(async () => (await lastTask())?.id).not.toBe(before)
  await expect
    .poll(async () => (await lastTask())!.audioMs, { timeout: 30_000 })
    .toBeGreaterThan(seconds * 1000)
}

it.each([
  { platform: 'darwin', name: 'Reduce Speaker Echo', withComputerSound: false },
  { platform: 'win32', name: 'Exclude Rovuze from system audio', withComputerSound: true },
] as const)(
  'on $platform, "$name" brings the native sound to the service, at once and after a reload',
  async ({ platform, name, withComputerSound }) => {
    // The browser's own sources are silent, so whatever has a pitch comes from the native program.
    const silence = join(stage.folder, 'silence.wav')
    await writeFile(silence, wavFile(Buffer.alloc(SILENCE_BYTES)))
    // Must precede `arriveAtDesktop`, which hands `stage` to the window as it opens.
    stage = withMicrophone(stage, silence)
    // Counts the frames in which a time code can be read. The last task is looked up on each call,
    // so after the reload only the new task's sound counts.
    const nativeFrames = async () =>
      readTimeCode(await receivedSound(stage.service, (await lastTask())!.id)).filter((at) => at !== null)
        .length
    await arriveAtDesktop({ platform })
    await page.locator('.audio-source').click()
    const computerSound = page.getByRole('checkbox', { name: 'Computer Audio' })
    // Clicks only when the box differs from what the case needs, so the state it starts in doesn't
    // matter.
    if ((await computerSound.isChecked()) !== withComputerSound) await computerSound.click()
    await expect.poll(() => computerSound.isChecked()).toBe(withComputerSound)
    await page.keyboard.press('Escape')
    await startTask(1.5)
    // The baseline: over 1.5 s of sound without one readable frame, so frames that appear later
    // are due to the switch.
    expect(await nativeFrames()).toBe(0)

    await openSettingsPage(page, 'General')
    await page.getByRole('button', { name: 'Advanced audio options' }).click()
    // `checked: false` is part of the search, so a switch that was already on would not be found
    // and the test would fail.
    await page.getByRole('switch', { name, checked: false }).click()
    await expect.poll(nativeFrames).toBeGreaterThan(HEARD_FRAMES)
    await expectAccessible(page, 'the advanced audio settings')
    await page.getByRole('dialog', { name: 'Advanced Audio Settings' }).getByRole('button').click()
    await page
      .getByRole('dialog', { name: 'Settings', exact: true })
      .getByRole('button', { name: 'Close' })
      .click()

    await endTask(page)
    await page.reload()
    // Nothing is set again after the reload, so the native sound can only return if the choice was
    // kept.
    await startTask(0)
    await expect.poll(nativeFrames).toBeGreaterThan(HEARD_FRAMES)
    expect(visitor.problems).toEqual([])
  },
)

it('records once that is switched on, shows the recording in storage, and clears only what was reviewed', async () => {
  // A folder of the test's own, so that `soundFiles` finds no recordings but those made here.
  const userData = await mkdtemp(join(stage.folder, 'user-'))
  const soundFiles = async () =>
    (await readdir(join(userData, 'recordings'), { recursive: true })).filter((name) =>
      /\.(wav|m4a)$/.test(name),
    )
  await arriveAtDesktop({ userData })
  // A locator is resolved anew at each use, so `settings` still fits after the dialog has been
  // closed and opened again.
  const settings = await openSettingsPage(page, 'Storage')
  const close = () => settings.getByRole('button', { name: 'Close' }).click()
  await settings.getByText('0 MB').waitFor()
  await settings.getByRole('switch', { name: 'Save recordings', checked: false }).click()
  await settings.getByRole('switch', { checked: true }).waitFor()
  await close()

  await startTask(2)
  await endTask(page)
  // Left running on purpose: one finished recording and one in progress must be told apart, so the
  // page may offer 1 to clear, not 2.
  await startTask(2)
  await openSettingsPage(page, 'Storage')
  await settings.getByText('Recording in progress').waitFor()
  await settings.getByText('Recordings available to clear: 1').waitFor()
  await expectAccessible(page, 'the storage page')
  await button('Clear recordings').click()
  await page.getByText(/^Delete 1 recording \([\d.]+ KB\)/).waitFor()
  await expectAccessible(page, 'the question before clearing')
  await button('Delete recordings').click()
  await page.getByText('Delete successful').waitFor()
  await settings.getByText('Recordings available to clear: 0').waitFor()
  // The file that is left belongs to the running task, which the clearing had to spare.
  expect(await soundFiles()).toHaveLength(1)

  await close()
  await endTask(page)
  await openSettingsPage(page, 'Storage')
  // Once its task has ended, the spared recording can be cleared too.
  await settings.getByText('Recordings available to clear: 1').waitFor()
  await button('View recordings').click()
  await expect
    .poll(() => page.getByRole('region', { name: 'Recordings' }).getByRole('listitem').count())
    .toBe(1)
  expect(visitor.problems).toEqual([])
})

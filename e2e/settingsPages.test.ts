import { mkdtemp, readdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { wavFile } from '../local/service/sound'
import { expectAccessible } from './support/accessibility'
import { openDesktop } from './support/desktop'
import { endTask, signIn, startButton } from './support/journey'
import { openSettingsPage } from './support/settingsPage'
import { openStage, openVisitor, openVisitorIn, type Stage } from './support/stage'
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
const lastTask = async () => (await listTasks(stage.service)).at(-1)

async function arriveAtDesktop(options: Parameters<typeof openDesktop>[1]): Promise<void> {
  visitor = await openDesktop(stage, options)
  page = visitor.page
  // A silent computer is remarked on a while after the start, whatever is open then.
  await page.addLocatorHandler(page.getByRole('dialog', { name: /^No Computer Audio/ }), (notice) =>
    notice.getByRole('button', { name: 'Got it' }).dispatchEvent('click'),
  )
  await signIn(page)
}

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
    await writeFile(stage.soundFile, wavFile(Buffer.alloc(SILENCE_BYTES)))
    const nativeFrames = async () =>
      readTimeCode(await receivedSound(stage.service, (await lastTask())!.id)).filter((at) => at !== null)
        .length
    await arriveAtDesktop({ platform })
    await page.locator('.audio-source').click()
    const computerSound = page.getByRole('checkbox', { name: 'Computer Audio' })
    if ((await computerSound.isChecked()) !== withComputerSound) await computerSound.click()
    await expect.poll(() => computerSound.isChecked()).toBe(withComputerSound)
    await page.keyboard.press('Escape')
    await startTask(1.5)
    expect(await nativeFrames()).toBe(0)

    await openSettingsPage(page, 'General')
    await page.getByRole('button', { name: 'Advanced audio options' }).click()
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
    await startTask(0)
    await expect.poll(nativeFrames).toBeGreaterThan(HEARD_FRAMES)
    expect(visitor.problems).toEqual([])
  },
  90_000,
)

it('records once that is switched on, shows the recording in storage, and clears only what was reviewed', async () => {
  const userData = await mkdtemp(join(stage.folder, 'user-'))
  const soundFiles = async () =>
    (await readdir(join(userData, 'recordings'), { recursive: true })).filter((name) =>
      /\.(wav|m4a)$/.test(name),
    )
  await arriveAtDesktop({ userData })
  const settings = await openSettingsPage(page, 'Storage')
  const close = () => settings.getByRole('button', { name: 'Close' }).click()
  await settings.getByText('0 MB').waitFor()
  await settings.getByRole('switch', { name: 'Save recordings', checked: false }).click()
  await settings.getByRole('switch', { checked: true }).waitFor()
  await close()

  await startTask(2)
  await endTask(page)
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
  expect(await soundFiles()).toHaveLength(1)

  await close()
  await endTask(page)
  await openSettingsPage(page, 'Storage')
  await settings.getByText('Recordings available to clear: 1').waitFor()
  await button('View recordings').click()
  await expect
    .poll(() => page.getByRole('region', { name: 'Recordings' }).getByRole('listitem').count())
    .toBe(1)
  expect(visitor.problems).toEqual([])
}, 90_000)

it('signs a second device out, which notices, and then lowers the device limit', async () => {
  const first = await openVisitor(stage)
  const { page: second } = await openVisitorIn(first.browser)
  visitor = first
  page = first.page
  for (const device of [page, second]) {
    await device.goto(stage.client.url)
    await signIn(device)
  }
  const settings = await openSettingsPage(page, 'Security')
  await settings.getByText('2 of 20').waitFor()
  await expectAccessible(page, 'the security page')

  const limit = page.getByRole('textbox', { name: 'Maximum signed-in devices' })
  await button('Edit').click()
  await limit.fill('1')
  await page.getByText('Log out at least 1 before setting the limit to 1.').waitFor()
  expect(await button('Save').isDisabled()).toBe(true)
  await button('Cancel').click()

  await settings.getByTitle('Log out Web').click()
  await page
    .getByRole('dialog', { name: 'Log out this device?' })
    .getByRole('button', { name: 'Logout' })
    .click()
  await settings.getByText('1 of 20').waitFor()
  await startButton(second).click()
  await second.getByRole('button', { name: 'Profile' }).waitFor({ state: 'detached' })
  expect(await listTasks(stage.service)).toEqual([])

  await button('Edit').click()
  await limit.fill('1')
  await limit.press('Enter')
  await settings.getByText('1 of 1').waitFor()
  expect(visitor.problems).toEqual([])
})

it('pages through many devices without losing one, and signs all others out', async () => {
  visitor = await openVisitor(stage)
  page = visitor.page
  await page.goto(stage.client.url)
  await signIn(page)
  const { sessions } = stage.service.world
  const own = [...sessions.values()][0]!
  for (let age = 1; age <= 12; age++) {
    const [id, lastActiveAt] = [`old-${age}`, own.lastActiveAt - age * 60_000]
    const device = { ...own.device, id, name: `Laptop ${age}` }
    sessions.set(id, { ...own, id, device, lastActiveAt, isLegacy: age === 12 })
  }
  const settings = await openSettingsPage(page, 'Security')
  const devices = settings.getByRole('listitem').filter({ hasText: 'Last active' })
  const question = page.getByRole('dialog', { name: /^Log out .*\?$/ })
  await settings.getByTitle('Log out Laptop 3').click()
  await question.getByRole('button', { name: 'Logout' }).click()
  await question.waitFor({ state: 'detached' })

  await button('Load more').press('Enter')
  await devices.filter({ hasText: 'Legacy session' }).waitFor()
  expect(await devices.count()).toBe(12)
  await expect.poll(() => settings.locator(':focus').count()).toBe(1)
  await expectAccessible(page, 'a long list of devices')

  await button('Log out other devices').click()
  await question.getByText('11 other devices').waitFor()
  await question.getByText('Legacy session').waitFor()
  await question.getByRole('button', { name: 'Logout' }).click()
  await expect.poll(() => devices.count()).toBe(1)
  expect([...sessions.keys()]).toEqual([own.id])
  expect(visitor.problems).toEqual([])
})

import { createHash, randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { beforeEach, expect, it, onTestFinished } from 'vitest'
import type { Page } from 'playwright-core'
import { openDesktop } from './support/desktop'
import { openStage, type Stage } from './support/stage'

const FEED_ORIGIN = 'https://updates.rovuze.example'
const PACKAGE = randomBytes(200_000)
const SYSTEMS = {
  win32: { platform: 'windows', file: 'rovuze-3.1.0.exe' },
  darwin: { platform: 'mac', file: 'rovuze-3.1.0.zip' },
}

let stage: Stage
beforeEach(async () => {
  stage = await openStage()
  // After the application, which writes into its folder.
  onTestFinished(stage.close)
})

/** Describes the true package, and serves the given bytes. */
async function serveFeed(file: string, served: Buffer): Promise<string> {
  const sha512 = createHash('sha512').update(PACKAGE).digest('base64')
  const description = JSON.stringify({
    version: '3.1.0',
    files: [{ url: file, sha512, size: PACKAGE.length }],
  })
  const server = createServer(({ url = '' }, response) => {
    if (/^\/stable\/latest[\w-]*\.yml/.test(url)) response.end(description)
    else if (url === `/stable/${file}`) response.end(served)
    else response.writeHead(404).end()
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void server.close())
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

async function startWithUpdateDue(system: keyof typeof SYSTEMS, served: Buffer) {
  const { platform, file } = SYSTEMS[system]
  stage.service.world.settings.updates.push({
    platform,
    versionCode: 310_000,
    versionName: '3.1.0',
    downloadUrl: `${FEED_ORIGIN}/stable/`,
    desktopUpdateDelivery: 'silent_download',
  })
  const visitor = await openDesktop(stage, {
    platform: system,
    build: 'dev',
    servedLocally: { [FEED_ORIGIN]: await serveFeed(file, served) },
    // Where each system keeps downloads.
    environment: { XDG_CACHE_HOME: stage.folder, LOCALAPPDATA: stage.folder },
  })
  onTestFinished(visitor.close)
  return visitor
}

const updateButton = (page: Page) => page.getByRole('button', { name: 'Update', exact: true })
const statusOf = (page: Page) => page.evaluate(() => window.desktopAPI!.shellUpdate!.getStatus())

it.each([
  ['win32', /Executing: \S+rovuze-3\.1\.0\.exe with args: --updated,\/S,--force-run/],
  ['darwin', /The update would be installed now/],
] as const)(
  'downloads an update unasked on %s, and quits to install it when asked',
  async (system, installing) => {
    const { page, desktop } = await startWithUpdateDue(system, PACKAGE)
    await updateButton(page).waitFor()
    expect(await statusOf(page)).toMatchObject({ phase: 'downloaded', percent: 100, currentVersion: '3.0.0' })

    await updateButton(page).click({ noWaitAfter: true })
    expect(await desktop.exited).toBe(0)
    expect(desktop.output()).toMatch(installing)
  },
)

it('refuses a package that is not the one the feed describes, and a page that is not ours', async () => {
  const { page } = await startWithUpdateDue('win32', randomBytes(PACKAGE.length))
  await expect
    .poll(() => statusOf(page))
    .toMatchObject({ phase: 'error', errorCode: 'ERR_CHECKSUM_MISMATCH' })
  expect(await updateButton(page).count()).toBe(0)
  const install = () => page.evaluate(() => window.desktopAPI!.shellUpdate!.quitAndInstall())
  expect(await install()).toMatchObject({ ok: false, code: 'not_downloaded' })

  await page.goto(stage.client.url.replace('127.0.0.1', 'localhost'))
  const start = page.evaluate(() => window.desktopAPI!.shellUpdate!.start('https://evil.example/'))
  await expect(start).rejects.toThrow('Shell call refused')
  await expect(install()).rejects.toThrow('Shell call refused')
})

/*
 * Starts the desktop application as if on Windows or a Mac and follows an update of itself through
 * download, check and installation. `startWithUpdateDue` serves a feed on this machine, opens the
 * application with the feed's origin led there, and then has the service announce version 3.1.0.
 * Packages are random bytes, and a mark among them decides whether they count as signed. The tests
 * compare the status that the page is told with what the application prints and how it exits.
 */
import { createHash, randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { mkdirSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { delimiter, join } from 'node:path'
import { beforeEach, expect, it, onTestFinished } from 'vitest'
import type { Page } from 'playwright-core'
import { type DesktopOptions, PUBLISHER, UNSIGNED } from '../local/desktop'
import { openDesktop } from './support/desktop'
import { openStage, type Stage } from './support/stage'

const FEED_ORIGIN = 'https://updates.rovuze.example'
const PACKAGE = randomBytes(200_000)
/**
 * The same bytes with the mark at the end, which the played signature check searches for.
 */
const UNSIGNED_PACKAGE = Buffer.concat([PACKAGE, Buffer.from(UNSIGNED)])
/** Called by its full path, which is one long file name where Windows is only played. */
const POWERSHELL = 'C:\\Windows\\System32\\WindowsPowerShell\\v1.0\\powershell.exe'
/** Says of a package who has signed it, in the form that the shell asks for. */
const POWERSHELL_SCRIPT = `#!/bin/sh
if grep -q '${UNSIGNED}' "$ROVUZE_UPDATE_PACKAGE"; then echo NotSigned; exit; fi
echo Valid
printf '%s' '${PUBLISHER}' | od -An -v -t u1
`
/**
 * The keys are the names Node gives the systems; `platform` is the name used when the service
 * announces the update.
 */
const SYSTEMS = {
  win32: { platform: 'windows', file: 'rovuze-3.1.0.exe' },
  darwin: { platform: 'mac', file: 'rovuze-3.1.0.zip' },
}

let stage: Stage
beforeEach(async () => {
  // Callbacks given to `onTestFinished` run in reverse order. The stage is registered first and so
  // closes last, after the feed and the application.
  stage = await openStage()
  // After the application, which writes into its folder.
  onTestFinished(stage.close)
})

interface Update {
  /**
   * The feed takes its checksum and size from this, and also sends it unless `served` is set.
   */
  package: Buffer
  /** What comes in its place. */
  served?: Buffer
  /**
   * Counts as true when left out. With false there is no program to ask about the signature.
   */
  hasPowerShell?: boolean
}

/** Looks at the update anew for each request. */
async function serveFeed(file: string, update: Update): Promise<string> {
  const describe = (): string => {
    const sha512 = createHash('sha512').update(update.package).digest('base64')
    // JSON is valid YAML too, so this can stand in for the `.yml` file that is requested.
    return JSON.stringify({ version: '3.1.0', files: [{ url: file, sha512, size: update.package.length }] })
  }
  const server = createServer(({ url = '' }, response) => {
    // Fits `latest.yml` as well as `latest-mac.yml`, and has no end anchor, so a query after the
    // name does no harm. The package must be asked for by its exact address.
    if (/^\/stable\/latest[\w-]*\.yml/.test(url)) response.end(describe())
    else if (url === `/stable/${file}`) response.end(update.served ?? update.package)
    else response.writeHead(404).end()
  })
  // Port 0 lets the system pick a free one, which is known only once the server is listening.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void server.close())
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

function programFolder(hasPowerShell: boolean): string {
  const folder = join(stage.folder, 'programs')
  // Throws if the folder exists, so an application can be started this way once per stage, which
  // here means once per test.
  mkdirSync(folder)
  // The name contains no forward slash, so it is looked up through `PATH`, where this folder comes
  // first. The script answers `NotSigned` for a marked package, otherwise `Valid` and the
  // publisher as decimal bytes, an A being 65.
  if (hasPowerShell) writeFileSync(join(folder, POWERSHELL), POWERSHELL_SCRIPT, { mode: 0o755 })
  return folder
}

async function startWithUpdateDue(
  system: keyof typeof SYSTEMS,
  update: Update,
  options: Partial<DesktopOptions> = {},
) {
  const { platform, file } = SYSTEMS[system]
  // The options are spread last and win over the values here. An `environment` among them would
  // replace the whole object, including the program folder.
  const visitor = await openDesktop(stage, {
    platform: system,
    build: 'dev',
    servedLocally: { [FEED_ORIGIN]: await serveFeed(file, update) },
    environment: {
      // Where each system keeps downloads.
      XDG_CACHE_HOME: stage.folder,
      LOCALAPPDATA: stage.folder,
      PATH: [programFolder(update.hasPowerShell ?? true), process.env.PATH].join(delimiter),
    },
    ...options,
  })
  onTestFinished(visitor.close)
  // Opening it may load the page twice, and an update is offered once.
  stage.service.world.settings.updates.push({
    platform,
    versionCode: 310_000,
    versionName: '3.1.0',
    downloadUrl: `${FEED_ORIGIN}/stable/`,
    desktopUpdateDelivery: 'silent_download',
  })
  // The update was announced after the application had opened, so this is the load that finds it.
  await visitor.page.reload()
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
    const { page, desktop } = await startWithUpdateDue(system, { package: PACKAGE })
    // Nothing has been clicked so far: the button has to appear because the download ran by
    // itself.
    await updateButton(page).waitFor()
    expect(await statusOf(page)).toMatchObject({ phase: 'downloaded', percent: 100, currentVersion: '3.0.0' })

    // The click makes the application quit, so nothing may be awaited from the page afterwards.
    await updateButton(page).click({ noWaitAfter: true })
    expect(await desktop.exited).toBe(0)
    expect(desktop.output()).toMatch(installing)
  },
)

// The four cases differ in the reason but must end with the same error code: a signature that
// can't be checked, for want of PowerShell or of a publisher, counts as an invalid one.
it.each<[string, keyof typeof SYSTEMS, Update, Partial<DesktopOptions>?]>([
  ['that nobody has signed', 'win32', { package: UNSIGNED_PACKAGE }],
  ['that the system refuses', 'darwin', { package: UNSIGNED_PACKAGE }],
  ['whose signature can’t be verified', 'win32', { package: PACKAGE, hasPowerShell: false }],
  ['for an application without a publisher', 'win32', { package: PACKAGE }, { isSigned: false }],
])(
  'never installs an update %s on %s, and offers to do it by hand',
  async (_what, system, update, options) => {
    const { page } = await startWithUpdateDue(system, update, options)
    await page.getByRole('dialog').getByRole('button').first().waitFor()
    expect(await statusOf(page)).toMatchObject({ phase: 'error', errorCode: 'ERR_UPDATER_INVALID_SIGNATURE' })
    expect(await updateButton(page).count()).toBe(0)
    // Asks the shell directly, past the missing button. A refused package must not count as
    // downloaded there either.
    const install = () => page.evaluate(() => window.desktopAPI!.shellUpdate!.quitAndInstall())
    expect(await install()).toMatchObject({ ok: false, code: 'not_downloaded' })
  },
)

it('tries again after a package that the system has refused', async () => {
  // The feed holds this same object and reads it at each request. Exchanging the package below
  // therefore changes the description and the bytes together, and the checksum still fits.
  const update = { package: UNSIGNED_PACKAGE }
  const { page, desktop } = await startWithUpdateDue('darwin', update)
  // The first attempt must have failed before the exchange, or it might already receive the good
  // package.
  await expect.poll(() => statusOf(page)).toMatchObject({ phase: 'error' })
  update.package = PACKAGE
  // Runs inside the page, where the constants of the test don't exist, so the address is passed in
  // as an argument.
  const start = (feed: string) => window.desktopAPI!.shellUpdate!.start(feed)
  expect(await page.evaluate(start, `${FEED_ORIGIN}/stable/`)).toMatchObject({ ok: true })
  await page.evaluate(() => void window.desktopAPI!.shellUpdate!.quitAndInstall())
  expect(await desktop.exited).toBe(0)
  expect(desktop.output()).toContain('The update would be installed now')
})

it('refuses a package that is not the one the feed describes, and a page that is not ours', async () => {
  // Both have the same length, so the size agrees with the feed and the checksum alone gives the
  // exchange away.
  const update = { package: PACKAGE, served: randomBytes(PACKAGE.length) }
  const { page } = await startWithUpdateDue('win32', update)
  await expect
    .poll(() => statusOf(page))
    .toMatchObject({ phase: 'error', errorCode: 'ERR_CHECKSUM_MISMATCH' })
  expect(await updateButton(page).count()).toBe(0)
  const install = () => page.evaluate(() => window.desktopAPI!.shellUpdate!.quitAndInstall())
  expect(await install()).toMatchObject({ ok: false, code: 'not_downloaded' })

  // The same server under another host name is another origin to the browser. From there the shell
  // has to refuse both starting an update and installing one.
  await page.goto(stage.client.url.replace('127.0.0.1', 'localhost'))
  const start = page.evaluate(() => window.desktopAPI!.shellUpdate!.start('https://evil.example/'))
  await expect(start).rejects.toThrow('Shell call refused')
  await expect(install()).rejects.toThrow('Shell call refused')
})

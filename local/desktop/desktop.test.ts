/*
 * Starts the shell on an installed browser against a small local web server and watches it from
 * outside, over the browser's debugging protocol. Most tests share one shell, page and folder of
 * user data, so their order counts: a test that leads the page away brings it back to the app's
 * address for the next. Functions given to `page.evaluate` run in the page and hand back plain
 * values, which are compared here. The last test ends the shared shell by closing its window, so
 * it has to stay last.
 */
import { createServer, type Server } from 'node:http'
import { readdirSync } from 'node:fs'
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { extname, join } from 'node:path'
import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest'
import type { DesktopBridge } from '@shared/desktopApi'
import { type Desktop, launchShell, startDesktop } from '.'

/**
 * Only a type: outside of `page.evaluate` the name compiles as well, but there is no such value in
 * the test's own process.
 */
declare global {
  // The tests' functions run in the page, where the shell has published it.
  const desktopAPI: DesktopBridge
}

/**
 * The inline script notes whether the bridge was there when the page's first script ran. The link
 * and the frame serve the tests of windows and of what a frame can see.
 */
const PAGE = `<!doctype html><title>Rovuze</title>
<script>window.wasThereFirst = typeof desktopAPI === 'object'</script>
<a href="/terms" target="_blank">Terms</a><iframe src="/frame"></iframe>`

/** One red dot as a PNG. */
const PICTURE =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg=='

/**
 * Set once in `beforeAll` and shared by the tests.
 */
let server: Server
let appUrl: string
let userData: string
let desktop: Desktop
let tester: Browser
let page: Page

beforeAll(async () => {
  // Every address but `/frame` answers with the same page, so `/terms`, `/sign-in` and the shell's
  // query need no routes. Port 0 lets the system choose a free one.
  server = createServer(({ url }, response) =>
    response.writeHead(200, { 'content-type': 'text/html' }).end(url === '/frame' ? '' : PAGE),
  ).listen(0)
  appUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  userData = await mkdtemp(join(tmpdir(), 'rovuze-desktop-test-'))
  // The bytes 0 and 255 are no text, so they come back unchanged only if the shell passes the file
  // on as binary data.
  await writeFile(join(userData, 'voice.ogg'), new Uint8Array([0, 255, 7]))
  // The platform is played, whatever machine runs the tests. Chromium's fake media device stands
  // in for a microphone, so none has to be plugged in.
  desktop = await startDesktop({
    appUrl,
    userData,
    platform: 'win32',
    host: 'browser',
    debuggingPort: true,
    headless: true,
    extraBrowserArgs: ['--use-fake-device-for-media-stream'],
    environment: { HARNESS_MODE: 'true', DESKTOP_HARNESS_AUDIO_FILE: join(userData, 'voice.ogg') },
  })
  // Connects to the browser that the shell has started, so the first page is the shell's own
  // window and not one that Playwright opened.
  tester = await chromium.connectOverCDP(desktop.devtoolsUrl, { noDefaults: true })
  page = tester.contexts()[0]!.pages()[0]!
  // The window may still be on its way to the app when the tester connects.
  await page.waitForURL(`${appUrl}/?t=*&harness=1`)
})

afterAll(async () => {
  // The optional calls let a start that failed halfway be cleared up too. The folder goes last,
  // because shell and browser use it until they have ended.
  await tester?.close()
  await desktop?.close()
  server?.close()
  await rm(userData, { recursive: true, force: true })
})

/**
 * Gives the track's state, such as `live`, or the error's name, such as `NotAllowedError`. A
 * refusal is thus a value to compare and not a failed `evaluate`.
 */
const useMicrophone = (): Promise<string> =>
  page.evaluate(() =>
    navigator.mediaDevices.getUserMedia({ audio: true }).then(
      (stream) => stream.getAudioTracks()[0]!.readyState,
      (error: Error) => error.name,
    ),
  )

it('gives the page the bridge before its first script, and nothing else of the shell', async () => {
  const seen = await page.evaluate(async () => {
    const heard: unknown[] = []
    // Two listeners hear the first call, and the first of them is taken off before the second
    // call. That makes three entries: first, second, second. Stopping one listener must leave the
    // other in place.
    const stop = desktopAPI.onMacPipControlAction((action) => heard.push(['first', action]))
    desktopAPI.onMacPipControlAction((action) => heard.push(['second', action]))
    await desktopAPI.requestMacPipTogglePlayPause()
    stop()
    await desktopAPI.requestMacPipTogglePlayPause()
    const file = await desktopAPI.getDesktopHarnessAudioFile()
    // The file's data is spread into a plain array of numbers, to compare with `[0, 255, 7]`.
    return {
      wasThereFirst: (window as unknown as { wasThereFirst: boolean }).wasThereFirst,
      inFrame: 'desktopAPI' in document.querySelector('iframe')!.contentWindow!,
      others: Object.keys(window).filter((name) => /^rovuze|electron|require|process/i.test(name)),
      members: ['recordingStorage', 'shareText', 'signInWithDesktopMacApple'].map(
        (name) => name in desktopAPI,
      ),
      platform: [desktopAPI.platform, (await desktopAPI.getSystemInfo()).platform],
      file: file && { ...file, data: [...file.data] },
      failure: await desktopAPI
        .setAppearance({ mode: 'pink' as 'dark' })
        .catch((error: Error) => error.message),
      unbuilt: await desktopAPI.startMacVoiceMicCapture().catch((error: Error) => error.message),
      heard,
    }
  })
  // Failures are matched in part, because `ipc.ts` puts the channel and a text of its own before
  // the handler's message.
  expect(seen).toEqual({
    wasThereFirst: true,
    inFrame: false,
    others: [],
    members: [true, true, false],
    platform: ['win32', 'win32'],
    file: { fileName: 'voice.ogg', mimeType: 'audio/ogg', data: [0, 255, 7] },
    failure: expect.stringContaining('Invalid appearance mode'),
    unbuilt: expect.stringContaining('START_MAC_VOICE_MIC_CAPTURE'),
    heard: [
      ['first', 'toggle-play-pause'],
      ['second', 'toggle-play-pause'],
      ['second', 'toggle-play-pause'],
    ],
  })
})

it('sends links to the system, gives sign-in a plain window, and opens nothing else', async () => {
  // The wait for the pop-up begins before the window is opened, otherwise its event could pass
  // unheard.
  const [signIn] = await Promise.all([
    page.waitForEvent('popup'),
    page.evaluate(() => void window.open('/sign-in', '_blank', 'width=500,height=640')),
  ])
  await signIn.waitForURL('**/sign-in')
  // A window that the page opens on the app's own origin still gets no bridge.
  expect(await signIn.evaluate(() => 'desktopAPI' in window)).toBe(false)

  await page.click('a')
  await page.evaluate(() => void window.open('file:///etc/passwd'))
  // Just the link's address is expected here: the `file:` address is neither handed to the system
  // nor given a window. Opening takes a moment, hence the polling.
  await expect.poll(() => desktop.openedAddresses).toEqual([`${appUrl}/terms`])
  await expect.poll(() => tester.contexts()[0]!.pages()).toEqual([page, signIn])
})

it('refuses whatever Electron couldn’t copy between page and shell', async () => {
  const attempts = await page.evaluate(async (picture) => {
    // Calling inside the promise's executor turns an error that the bridge throws at once into a
    // rejection, so both kinds end as text.
    const attempt = (options: object): Promise<string> =>
      new Promise<void>((resolve) => resolve(desktopAPI.setAppearance(options as { mode: 'light' }))).then(
        () => 'taken',
        String,
      )
    const mode = 'light'
    // The first options hold only what a structured clone can copy. Each of the others holds one
    // thing that it can't: a proxy as the whole, a proxy deeper inside, a function and a symbol.
    return [
      await attempt({ mode, more: [new Uint8Array(2), null, undefined, { picture }] }),
      await attempt(new Proxy({ mode }, {})),
      await attempt({ mode, more: [new Proxy([], {})] }),
      await attempt({ mode, more: () => mode }),
      await attempt({ mode, more: Symbol('more') }),
    ]
  }, PICTURE)
  const refused = expect.stringContaining('An object could not be cloned')
  expect(attempts).toEqual(['taken', refused, refused, refused, refused])
})

it('serves its own origin only: calls and the microphone are refused to any other page', async () => {
  expect(await useMicrophone()).toBe('live')
  // Both names lead to the same server and the same page, but they are different origins. Only the
  // origin can therefore be the reason for a refusal.
  await page.goto(appUrl.replace('127.0.0.1', 'localhost'))
  // The bridge exists on the foreign page too; it is the call that gets refused.
  const refused = page.evaluate(() => desktopAPI.writeToClipboard('stolen'))
  await expect(refused).rejects.toThrow('Shell call refused')
  expect(await useMicrophone()).toBe('NotAllowedError')
  // Brings the page back for the tests that follow, and shows that the refusal doesn't outlast the
  // foreign page.
  await page.goto(appUrl)
  expect(await page.evaluate(() => desktopAPI.writeToClipboard('ours'))).toBe(true)
})

it('gives the sound of the system with a captured screen while the client has switched it on', async () => {
  const tracks = await page.evaluate(async () => {
    await desktopAPI.enableLoopbackAudio()
    const stream = await navigator.mediaDevices.getDisplayMedia({ video: true, audio: true })
    // Switched off before the tracks are looked at: an audio track that is still `live` shows that
    // a capture under way keeps its sound.
    await desktopAPI.disableLoopbackAudio()
    return stream.getTracks().map(({ kind, readyState }) => `${kind} ${readyState}`)
  })
  // Sorted, because the order of a stream's tracks isn't fixed.
  expect(tracks.toSorted()).toEqual(['audio live', 'video live'])
})

it('follows the look that the client chooses, and fills the clipboard', async () => {
  await page.evaluate(() => desktopAPI.setAppearance({ mode: 'dark' }))
  expect(await page.evaluate(() => matchMedia('(prefers-color-scheme: dark)').matches)).toBe(true)
  // The file holds JSON, so the quotation marks belong to its content.
  expect(await readFile(join(userData, 'appearance.json'), 'utf8')).toBe('"dark"')

  // The permissions are for the test's own reading through `navigator.clipboard`, which also needs
  // a focused page, hence `bringToFront`. Writing goes through the bridge.
  await tester.contexts()[0]!.grantPermissions(['clipboard-read', 'clipboard-write'], { origin: appUrl })
  await page.bringToFront()
  const clipboard = await page.evaluate(async (picture) => {
    await desktopAPI.writeToClipboard('Grüße „同声“')
    // Read before the pictures are tried, since the one that is taken replaces the text.
    const text = await navigator.clipboard.readText()
    const copied = []
    // What isn't a picture is answered with `false` and throws nothing; only the last one reaches
    // the clipboard.
    for (const image of ['', 'bm8gcGljdHVyZQ==', picture]) {
      copied.push(await desktopAPI.copyImageToClipboard(image))
    }
    const [item] = await navigator.clipboard.read()
    return { text, copied, types: item!.types }
  }, PICTURE)
  expect(clipboard).toEqual({
    text: 'Grüße „同声“',
    copied: [false, false, true],
    types: ['image/png'],
  })
})

it('lets the functions of a played Windows run on stand-ins, and attributes nothing without a key', async () => {
  const refusal = await page.evaluate(async () => {
    await desktopAPI.shareText!('Call', 'Join me')
    return desktopAPI.appsFlyer.init({ devKey: '', appId: 'app', region: 'global' })
  })
  expect(refusal).toEqual({ success: false, error: 'AppsFlyer dev key and app ID are required' })
  // The line comes from the shell's process through its output, which may arrive after the call
  // was answered.
  await expect.poll(desktop.output).toContain('[stand-in] share ["Call","Join me"]')
})

it('archives a recording with a script of its own, and reads its waveform from the archive', async () => {
  const id = await page.evaluate(async () => {
    const storage = desktopAPI.recordingStorage!
    const scope = { userId: 2, region: 'global' }
    await storage.setAutoSave(scope, true)
    const handle = (await storage.begin(scope, 1, {}, await storage.authorizeSession(scope)))!
    // Each round appends 16,000 samples of 16 bits, all of one value that grows from 1000 to
    // 20,000. That stays below the limit of 32,767, and start and end can be told apart in the
    // waveform.
    for (let second = 1; second <= 20; second++) {
      await storage.append(handle, new Uint8Array(new Int16Array(16_000).fill(second * 1000).buffer))
    }
    await storage.finish(handle)
    await storage.taskEnded(scope, 1)
    return (await storage.list(scope))[0]!.id
  })
  const recordings = join(userData, 'recordings')
  // The dot after the id keeps out files whose id merely begins with this one.
  const filesOf = (): string[] =>
    readdirSync(recordings, { recursive: true, encoding: 'utf8' }).filter((path) => path.includes(`${id}.`))
  // The archive may be written after `taskEnded` has returned, so this waits until exactly these
  // three files are there.
  await expect.poll(() => filesOf().map(extname).sort()).toEqual(['.json', '.m4a', '.peaks'])
  // Without the stored peaks, the next call has to work them out anew.
  await rm(
    join(
      recordings,
      filesOf().find((path) => path.endsWith('.peaks'))!,
    ),
  )
  const peaks = await page.evaluate(
    async (id) => [...(await desktopAPI.recordingStorage!.peaks({ userId: 2, region: 'global' }, id))],
    id,
  )
  // Twenty rounds give ten peaks each. On a scale of about 256 for 32,768, the value 1000 becomes
  // 7.8, so 8, and 20,000 becomes 156.
  expect([peaks.length, peaks[0], peaks.at(-1)]).toEqual([200, 8, 156])
})

it('captures nothing any more for a page that has gone', async () => {
  /** How many chunks come in the time of a dozen. */
  const listen = (): Promise<number> =>
    page.evaluate(async () => {
      let chunks = 0
      const stop = desktopAPI.onWindowsSystemAudioPcm(() => (chunks += 1))
      await new Promise((done) => setTimeout(done, 250))
      stop()
      return chunks
    })
  await page.evaluate(() => desktopAPI.startWindowsSystemAudioCaptureExcludingSelf())
  expect(await listen()).toBeGreaterThan(0)
  // The new page never starts a capture. Chunks that it still heard would come from the one that
  // the old page began.
  await page.goto(appUrl)
  await expect.poll(listen).toBe(0)
})

it('loads the page again after it has crashed', { retry: 2 }, async () => {
  // A shell of its own, so that the crash leaves the shared page alone.
  const own = await startDesktop({ appUrl, host: 'browser', headless: true, debuggingPort: true })
  onTestFinished(own.close)
  // Who connects while the new page takes the crashed one's place may never be told of it, so each look is a new one.
  async function findPage(): Promise<Page> {
    const browser = await chromium.connectOverCDP(own.devtoolsUrl, { noDefaults: true })
    const found = browser.contexts()[0]!.pages()[0]
    // Throwing makes `vi.waitFor` try again, be it that no page is there or that it isn't at the
    // app's address yet.
    if (!found?.url().startsWith(appUrl)) throw new Error('The page is not there yet')
    return found
  }
  const first = await vi.waitFor(findPage)
  // Listens before the crash is ordered, so that the event can't be missed.
  const crashed = first.waitForEvent('crash')
  const protocol = await first.context().newCDPSession(first)
  protocol.send('Page.crash').catch(() => undefined) // a crashed page doesn't answer
  await crashed
  const next = await vi.waitFor(findPage)
  await next.waitForSelector('a')
  // An answer shows that the new page has a bridge and that the shell accepts its calls.
  expect(await next.evaluate(() => desktopAPI.getAlwaysOnTop())).toBe(false)
})

it('says so while the client can’t be reached, and comes back by itself', async () => {
  // Kept now, because a closed server no longer tells its address, and `appUrl` needs the same
  // port again.
  const { port } = server.address() as AddressInfo
  // Connections that are kept alive would otherwise outlast `close` and could still serve the
  // reload.
  server.close().closeAllConnections()
  // The timer lets `evaluate` return before the reload takes its page away.
  await page.evaluate(() => void setTimeout(() => location.reload()))
  // Its texts are in the language of this machine.
  await page.getByRole('heading').waitFor()
  // The heading belongs to the shell's own page, as `PAGE` has none.
  expect(await page.getByRole('link').getAttribute('href')).toContain(appUrl)

  // Nothing reloads the page from here: the link can only return if the shell tries again by
  // itself.
  server.listen(port)
  await page.getByRole('link', { name: 'Terms' }).waitFor()
  expect(await page.evaluate(() => desktopAPI.getAlwaysOnTop())).toBe(false)
})

it('opens no debugging port unless it is asked to', async () => {
  const plain = await startDesktop({ appUrl, host: 'browser', headless: true })
  await plain.close()
  // `browser.ts` passes this line on whenever the browser prints it. The shell has ended by now,
  // so its start is surely over.
  expect(plain.output()).not.toContain('DevTools listening')
})

it('leaves a second start to the first, which shows its window', async () => {
  const protocol = await tester.contexts()[0]!.newCDPSession(page)
  const { windowId } = await protocol.send('Browser.getWindowForTarget')
  await protocol.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } })

  // The same `userData` makes this a second start: it finds the lock of a living process, leaves a
  // sign for it and ends with code 0.
  const second = await launchShell({ appUrl, userData, host: 'browser', headless: true })
  expect(await second.exited).toBe(0)
  await expect
    .poll(async () => (await protocol.send('Browser.getWindowBounds', { windowId })).bounds.windowState)
    .toBe('normal')
})

it('holds the closing of a window until its recording is finished, then ends', async () => {
  // Playwright dismisses dialogs itself as long as nobody listens. This empty listener keeps it
  // from deciding about the closing.
  page.on('dialog', () => undefined)
  await page.evaluate(async () => {
    const storage = desktopAPI.recordingStorage!
    const scope = { userId: 1, region: 'global' }
    await storage.setAutoSave(scope, true)
    await storage.begin(scope, 1, {}, await storage.authorizeSession(scope))
    // The promise stays open until the test calls `finishRecording`, so the test decides when the
    // recording counts as finished.
    storage.onFlushRequested(
      () => new Promise((resolve) => Object.assign(window, { finishRecording: resolve })),
    )
  })
  // Asks the page as a user's click would; without the option it would be closed unasked.
  await page.close({ runBeforeUnload: true })
  await page.waitForFunction(() => 'finishRecording' in window)
  expect(page.isClosed()).toBe(false)

  // Waits from before the release, since the window may close at once.
  const closed = page.waitForEvent('close')
  await page.evaluate(() => (window as unknown as { finishRecording(): void }).finishRecording())
  await closed
  expect(await desktop.exited).toBe(0)
})

/*
 * Drives the update service with a fake updater that emits the same events as the real one.
 * `start` derives the distribution through the real `findDistribution`, with a canned registry
 * answer, and collects what is broadcast. The tests then follow one run from refusal or check
 * through download to installation, comparing results, status and calls to the updater.
 */
import { EventEmitter } from 'node:events'
import { expect, it, vi } from 'vitest'
import type { ShellUpdateEvent } from '@shared/desktop/updates'
import { findDistribution, type Installation } from './distribution'
import { createShellUpdate, type Updater } from './shellUpdate'

const FEED = 'https://updates.test/win'
/**
 * Mixed case and trailing blanks show that the value is trimmed and lowercased before it is
 * compared.
 */
const STORE_MARK = '    DistributionChannel    REG_SZ     MSStore \r\n'

/**
 * An empty `registry` makes the tool reject, as it does for a missing key, and that counts as no
 * mark.
 */
async function start(installation: Partial<Installation> = {}, registry = '') {
  const emitter = new EventEmitter()
  // `emit` returns true when somebody listens, so the check reports an update only because the
  // service has subscribed to `update-available`.
  const updater = Object.assign(emitter, {
    setFeedURL: vi.fn(),
    quitAndInstall: vi.fn(),
    checkForUpdates: vi.fn(async () => ({ isUpdateAvailable: emitter.emit('update-available') })),
    downloadUpdate: vi.fn(async () => {
      // `transferred` is left out on purpose of the event, so the service must fill in 0.
      emitter.emit('download-progress', { percent: 40, total: 10 })
      emitter.emit('update-downloaded')
    }),
  })
  const events: ShellUpdateEvent[] = []
  const update = createShellUpdate({
    distribution: await findDistribution(
      { system: 'win32', environment: 'production', isStorePackage: false, ...installation },
      async () => registry || Promise.reject(new Error('no such key')),
    ),
    currentVersion: '3.0.0',
    loadUpdater: async () => updater as unknown as Updater,
    broadcast: (event) => events.push(event),
  })
  return { ...update, updater, events }
}

// The last column is the refusal, undefined where the check may run. A store mark alone gives
// `msstore` but still allows updates; only a store package is refused. On a Mac the mark isn't
// looked at.
it.each<[Partial<Installation>, string, string, string | undefined]>([
  [{ environment: 'test' }, '', 'direct', undefined],
  [{}, STORE_MARK, 'msstore', undefined],
  [{ isStorePackage: true }, '', 'msstore', 'channel_msstore'],
  [{ system: 'darwin' }, STORE_MARK, 'direct', undefined],
  [{ system: 'darwin', isStorePackage: true }, '', 'mas', 'channel_mas'],
  [{ system: 'linux' }, '', 'unsupported', 'channel_unsupported'],
  [{ environment: 'pre-cn' }, '', 'direct', 'channel_direct'],
  [{ environment: 'development' }, '', 'direct', 'development_disabled'],
])('%j with the registry %j is of the channel %s, refused as: %s', async (given, registry, channel, code) => {
  const { runShellUpdate, updater } = await start(given, registry)
  const { status, ...result } = await runShellUpdate(FEED)
  expect([status.channel, status.errorCode, result.code]).toEqual([channel, code ?? null, code])
  expect(updater.checkForUpdates).toHaveBeenCalledTimes(code ? 0 : 1)
})

// A missing feed becomes an empty text and fails the https rule. In `Setup.EXE?from=/a/` the query
// is cut off before the last segment is judged, so its slashes can't hide the file name.
it.each([
  ['http://updates.test/win/', 'https://'],
  [undefined, 'https://'],
  ['https://APPS.apple.com/app/id1', '应用商店'],
  [`${FEED}/latest.yml/`, '目录地址'],
  [`${FEED}/Setup.EXE?from=/a/`, '目录地址'],
])('refuses the feed %s', async (feed, rule) => {
  const { runShellUpdate, updater } = await start()
  expect(await runShellUpdate(feed)).toMatchObject({
    ok: false,
    code: 'invalid_feed_url',
    message: expect.stringContaining(rule),
    status: { phase: 'error' },
  })
  expect(updater.setFeedURL).not.toHaveBeenCalled()
})

it('tells every step of a download, and installs only a package that the last start has brought', async () => {
  const { runShellUpdate, quitAndInstallShellUpdate: install, updater, events } = await start()
  expect((await install()).code).toBe('not_downloaded')
  // Blanks and the closing slash are removed, so this is the same feed root as `FEED`.
  await runShellUpdate(` ${FEED}/ `)
  expect(
    events.map((event) => (event.type === 'status' ? [event.status.phase, event.status.percent] : event)),
  ).toEqual([
    ['checking', null],
    ['available', null],
    ['downloading', 0],
    { type: 'progress', percent: 40, transferred: 0, total: 10 },
    ['downloading', 40],
    ['downloaded', 100],
  ])
  // The error changes the status but not the downloaded mark. Installation succeeds because the
  // status doesn't change again during the call.
  updater.emit('error', new Error('later'))
  expect(await install()).toEqual({ ok: true })
  expect(updater.quitAndInstall).toHaveBeenCalledWith(true, true)

  // The code is trimmed on its way into the result and the status.
  updater.downloadUpdate.mockRejectedValue(Object.assign(new Error('Broken'), { code: ' ERR_X ' }))
  expect(await runShellUpdate(FEED)).toMatchObject({
    ok: false,
    code: 'ERR_X',
    status: { errorCode: 'ERR_X' },
  })
  // The second run cleared the mark before its download failed, so the earlier package can't be
  // installed any more.
  expect((await install()).code).toBe('not_downloaded')
  // Both runs had the same root after trimming, so the feed was set once.
  expect(updater.setFeedURL.mock.calls).toEqual([[{ provider: 'generic', url: FEED }]])
})

it('downloads nothing from a feed that has nothing newer', async () => {
  const { runShellUpdate, updater } = await start()
  // No event comes with this answer, so the service itself must put the status into the error
  // phase.
  updater.checkForUpdates.mockResolvedValue({ isUpdateAvailable: false })
  expect(await runShellUpdate(FEED)).toMatchObject({
    code: 'update_not_available',
    status: { phase: 'error' },
  })
  expect(updater.downloadUpdate).not.toHaveBeenCalled()
})

it('doesn’t call an installation begun that the updater has given up', async () => {
  const { runShellUpdate, quitAndInstallShellUpdate, updater } = await start()
  await runShellUpdate(FEED)
  // The call returns normally and only the event tells of the failure, which the service must
  // notice by the changed status.
  updater.quitAndInstall.mockImplementation(() => updater.emit('error', new Error('No installer')))
  expect(await quitAndInstallShellUpdate()).toEqual({
    ok: false,
    code: 'quit_and_install_failed',
    message: 'No installer',
  })
})

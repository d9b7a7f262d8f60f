/*
 * Drives the update path from the client's start to the dialog, button or report it ends in. A
 * fake desktop shell or phone plugin is put on the global object, a fake service answers the
 * queries, and the outcome is read from the UI store, the fakes and the tracked events. A test
 * opens its platform before it calls check(), because the client's facts are read only once per
 * store. Storage, modules and Pinia are renewed before each test but kept within it, so that
 * repeated checks can meet earlier offers, blocks and reports.
 */
import type { ShellUpdateEvent, ShellUpdateStatus } from '@shared/desktop/updates'
import { createPinia, disposePinia, type Pinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { nextTick, ref, watch } from 'vue'
import { useUiStore } from '../ui/uiStore'
import type * as Diagnostics from '@/core/diagnostics'
import { fakeInterface, fakeService, ok } from '@/core/http/testing/fakeService'
import { connectPort } from '@/core/port'
import type * as Versions from '.'
import type { AppUpdateInfo } from '../ui/dialogs'

/**
 * Returns true because only an accepted report is marked as sent; otherwise a repeated step would
 * be tracked again.
 */
const track = vi.fn<typeof Diagnostics.trackArmsCustomEvent>(() => true)
vi.mock('../diagnostics/monitoring/monitoring', async (original) => ({
  ...(await original<object>()),
  // The arrow function looks `track` up at the call. vi.mock is hoisted above the constant, so
  // passing it directly could reach it too early.
  trackArmsCustomEvent: (...event: Parameters<typeof track>) => track(...event),
}))

const FEED = 'https://updates.example/win/'
/**
 * Windows, the official channel, this delivery and the shell's capability together lead to the
 * silent path; with another delivery the same update goes to the dialog.
 */
const SILENT: AppUpdateInfo = {
  platform: 'windows',
  versionCode: 200,
  versionName: '2.0.0',
  publishTime: 5,
  downloadUrl: FEED,
  desktopUpdateDelivery: 'silent_download',
}

/**
 * 'idle' lets an update pass the status switch and reach the start call. Failures and downloads
 * are recorded only on the 'direct' channel.
 */
const READY: ShellUpdateStatus = {
  supported: true,
  channel: 'direct',
  phase: 'idle',
  currentVersion: '1.0.0',
  developmentDisabled: false,
  percent: null,
  errorCode: null,
  errorMessage: null,
}

/** A desktop shell on Windows whose updater does as it is told. */
function openShell(change: Partial<ShellUpdateStatus> = {}, appVersionCode = 100) {
  // A copy, so that a test which changes the phase leaves READY as it is.
  const status: ShellUpdateStatus = { ...READY, ...change }
  const shell = {
    status,
    // Does nothing until the client subscribes, which puts its listener here, and does nothing
    // again once it unsubscribes. Tests call it to send a status event.
    tell: (_event: ShellUpdateEvent): void => undefined,
    start: vi.fn<(feed: string) => Promise<object>>(async (): Promise<object> => {
      // The stored status has to change too: after a good start the client asks for the status
      // again and offers the installation only if that answer says 'downloaded'.
      shell.status = { ...shell.status, phase: 'downloaded' }
      return { ok: true, status: shell.status }
    }),
    quitAndInstall: vi.fn<() => Promise<object>>(async () => ({ ok: true })),
    openExternalUrl: vi.fn<(url: string) => Promise<void>>(async () => undefined),
  }
  vi.stubGlobal('desktopAPI', {
    openExternalUrl: shell.openExternalUrl,
    getSystemInfo: async () => ({
      platform: 'win32',
      appVersion: '1.0.0',
      appVersionCode,
      nativeCapabilities: { desktop_shell_auto_update: true },
    }),
    shellUpdate: {
      // Read at each call, since the start call replaces the status and tests change it later.
      getStatus: async () => shell.status,
      start: shell.start,
      quitAndInstall: shell.quitAndInstall,
      onEvent: (listener: typeof shell.tell) => {
        shell.tell = listener
        return () => (shell.tell = () => undefined)
      },
    },
  })
  return shell
}

/** A phone app and its live-update plugin. */
function openPhone(platform: 'ios' | 'android', build: string) {
  const updater = {
    download: vi.fn<(bundle: { url: string }) => Promise<object>>(async () => ({ id: 'b1' })),
    next: vi.fn<(bundle: object) => Promise<void>>(async () => undefined),
    set: vi.fn<(bundle: object) => Promise<void>>(async () => undefined),
    // The bundle that already runs. An offer with this versionName is ignored.
    current: async () => ({ bundle: { version: '2.9.0' } }),
    notifyAppReady: vi.fn<() => Promise<void>>(async () => undefined),
  }
  vi.stubGlobal('Capacitor', {
    isNativePlatform: () => true,
    getPlatform: () => platform,
    Plugins: {
      CapacitorUpdater: updater,
      App: { getInfo: async () => ({ version: '1.2.3', build }) },
      RovaraDir: {
        // The store test expects 'google' as the raw channel, so the spaces and the capital have
        // to be removed on the way.
        getPlatform: async () => ({ platform: ' Google ' }),
        getNativeCapabilities: async () => ({ mobile_appearance: true }),
      },
    },
  })
  return updater
}

let pinia: Pinia
/**
 * Only the type is imported at the top. The module itself is loaded anew for each test, since a
 * static import would keep the pending download and the sent reports of the test before.
 */
let versions: typeof Versions

/** Starts the client and asks for an update, which the service answers with `updates` in turn. */
async function check(...updates: (AppUpdateInfo | null)[]) {
  // The closing ok() stands behind the given updates and carries no update.
  const service = fakeService(...updates.map((update) => ok(update)), ok())
  const store = versions.useVersionManagerStore()
  // A second check() on the same store keeps the facts of the first. A test that changes the
  // shell's version needs a new Pinia as well.
  await store.initVersionInfo()
  await store.checkUpdate()
  return { store, queries: service.calls.map(({ data }) => JSON.parse(String(data))) }
}

/**
 * Reduces each report to its name, followed by the error code if there is one, as in
 * 'shell_update_install_failed busy'.
 */
const reports = () =>
  track.mock.calls.map(([name, { error_code: code }]) => (code ? `${name} ${code}` : name))

beforeEach(async () => {
  // Blocks, the marker of a finished download and the last seen build outlive a start of the
  // client, so one test's failure would stop the download in another.
  localStorage.clear()
  sessionStorage.clear()
  fakeInterface()
  pinia = createPinia()
  // The useUiStore imported at the top and the freshly loaded modules meet in the same store,
  // because both look it up by its id in this active Pinia.
  setActivePinia(pinia)
  // The updater's state belongs to the page.
  vi.resetModules()
  versions = await import('.')
  // Loaded after the reset as well, so that the port connected here is the one the code under test
  // asks.
  const { versionPort } = await import('@/core/platform')
  // The store is looked up at each call, which lets a test replace Pinia halfway.
  connectPort(versionPort, { running: () => versions.useVersionManagerStore() })
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => {
  disposePinia(pinia)
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  // Forgets the calls but keeps the implementation that returns true.
  track.mockClear()
})

describe('the running client', () => {
  it('is known from the desktop shell, and decides which features there are', async () => {
    openShell({ channel: 'msstore' })
    const { isNativeFeatureSupported, NATIVE_FEATURE } = await import('@/core/platform')
    // The shell has the capability, but nothing has read it yet; the same question gives true
    // after check().
    expect(isNativeFeatureSupported(NATIVE_FEATURE.DESKTOP_SHELL_AUTO_UPDATE)).toBe(false)
    const known: unknown[] = []
    const running = versions.useVersionManagerStore()
    // A sync watcher runs inside the assignment of the platform. With the default flush it would
    // see the finished store and pass even if the platform were set too early.
    watch(
      () => running.platform,
      () => known.push([running.appVersionCode, running.distributionChannel]),
      { flush: 'sync' },
    )
    const { store } = await check()
    expect(isNativeFeatureSupported(NATIVE_FEATURE.DESKTOP_SHELL_AUTO_UPDATE)).toBe(true)
    // Requests name the platform as soon as it is known, so all that they add to it must be known too.
    expect(known).toEqual([[100, 'microsoft_store']])
    expect(store).toMatchObject({
      platform: 'windows',
      appPlatform: null,
      appVersionCode: 100,
      distributionChannel: 'microsoft_store',
      installChannelRaw: 'msstore',
      versionStr: 'v3.0.0',
      versionStrFull: 'v3.0.0 (Build26121200-w1.0.0)',
    })
  })

  it('is known from the phone app, whose bundle is confirmed', async () => {
    const updater = openPhone('android', '110000')
    // The start-up waits for this much, and the first requests already tell it.
    await versions.useVersionManagerStore().initNativeCapabilities()
    // Platform and appPlatform both come from the call above, so the channel is right before
    // initVersionInfo has run.
    expect(versions.useVersionManagerStore().distributionChannel).toBe('google_play')
    const { store } = await check()
    expect(store).toMatchObject({
      platform: 'android',
      appVersionCode: 110_000,
      nativeCapabilities: { mobile_appearance: true },
      distributionChannel: 'google_play',
      installChannelRaw: 'google',
      versionStrFull: 'v3.0.0 (Build26121200-Android1.2.3)',
    })
    expect(updater.notifyAppReady).toHaveBeenCalledOnce()
  })

  it('is asked for again after the shell failed to answer', async () => {
    const getSystemInfo = vi.fn<() => Promise<object>>().mockRejectedValueOnce(new Error('busy'))
    // One rejection stands before the lasting answer, so the first start fails and the next one
    // gets through.
    vi.stubGlobal('desktopAPI', { getSystemInfo: getSystemInfo.mockResolvedValue({ platform: 'darwin' }) })
    const store = versions.useVersionManagerStore()
    await expect(store.initVersionInfo()).rejects.toThrow('platform_unknown')
    // The failed try must not be remembered, and two starts at the same time must both end well.
    await Promise.all([store.initVersionInfo(), store.initVersionInfo()])
    // The shell names no version code here, which has to end as null and not as undefined.
    expect([store.platform, store.appVersionCode]).toEqual(['mac', null])
  })
})

describe('the question for an update', () => {
  it('is asked by a browser only after its build has changed', async () => {
    // The very first start only stores the build, having nothing to compare it with.
    expect((await check()).queries).toEqual([])
    expect(localStorage.getItem('rovuze_last_seen_version')).toBe('26121200')
    // With an older build in storage the next check asks on behalf of 25000000. It stores the
    // current build before asking, so the check after that is silent again.
    localStorage.setItem('rovuze_last_seen_version', '25000000')
    expect((await check()).queries).toEqual([
      { platform: 'web', distributionChannel: 'official', versionCode: 25_000_000 },
    ])
    expect((await check()).queries).toEqual([])
  })

  it('is asked for a phone’s app first and then for its web bundle', async () => {
    // A build that is no number is sent as -1. That is truthy, so the question about the app is
    // still asked; null or 0 would skip it.
    openPhone('ios', 'none')
    const distributionChannel = 'apple_app_store'
    expect((await check()).queries).toEqual([
      { platform: 'ios', distributionChannel, versionCode: -1 },
      { platform: 'mobile', distributionChannel, appPlatform: 'ios', versionCode: 26_121_200 },
    ])
  })
})

describe('a web bundle', () => {
  const BUNDLE: AppUpdateInfo = {
    platform: 'mobile',
    versionCode: 300,
    versionName: '3.1.0',
    downloadUrl: 'https://cdn.example/b.zip',
  }

  // `downloads` counts the calls of both download and next; `asks` tells whether the dialog opens
  // with the bundle. The http and data addresses are refused before the plugin is called, and then
  // even a forced bundle opens no dialog.
  it.each<[string, Partial<AppUpdateInfo>, { downloads: number; asks: boolean }]>([
    ['waits for the next start', {}, { downloads: 1, asks: false }],
    ['is asked for when forced', { isForceUpdate: true }, { downloads: 1, asks: true }],
    ['that already runs is ignored', { versionName: '2.9.0' }, { downloads: 0, asks: false }],
    ['of the transitional version is left', { versionCode: 2025120800 }, { downloads: 0, asks: false }],
    [
      'from an open connection has failed',
      { isForceUpdate: true, downloadUrl: 'http://cdn.example/b.zip' },
      { downloads: 0, asks: false },
    ],
    [
      'from a script address has failed',
      { isForceUpdate: true, downloadUrl: 'data:application/zip,x' },
      { downloads: 0, asks: false },
    ],
  ])('%s', async (_name, change, { downloads, asks }) => {
    const updater = openPhone('android', '1')
    // null answers the question about the app itself, so the bundle becomes the answer to the
    // second question, the one for 'mobile'.
    await check(null, { ...BUNDLE, ...change })
    expect(updater.download).toHaveBeenCalledTimes(downloads)
    expect(updater.next).toHaveBeenCalledTimes(downloads)
    const ui = useUiStore()
    expect([ui.showAppUpdateModal, ui.showAppUpdateModalInfo?.capUpdateBundle]).toEqual(
      asks ? [true, { id: 'b1' }] : [false, undefined],
    )
  })

  it('that is missing or refused by the phone was not applied', async () => {
    // No phone has been opened yet, so there is no plugin that could apply the bundle.
    expect(await versions.applyLiveUpdateBundle({ id: 'b1' }, true)).toBe(false)
    const updater = openPhone('ios', '1')
    expect(await versions.applyLiveUpdateBundle(undefined, true)).toBe(false)
    expect(await versions.applyLiveUpdateBundle({ id: 'b1' }, true)).toBe(true)
    // A rejected set() has to come back as false, not as an exception.
    updater.set.mockRejectedValue(new Error('corrupt'))
    expect(await versions.applyLiveUpdateBundle({ id: 'b1' }, true)).toBe(false)
  })
})

it.each([true, false])('a dialog waits for the end of a meeting (forced: %s)', async (isForceUpdate) => {
  // A ref, because the waiting dialog watches the port's answer. A plain variable could change
  // without the watcher noticing.
  const isInMeeting = ref(true)
  const { meetingPort } = await import('@/core/meeting')
  connectPort(meetingPort, { isInMeeting: () => isInMeeting.value })
  openShell()
  // 'manual' leaves the shell's updater out, so the dialog is the only thing that can open.
  await check({ ...SILENT, desktopUpdateDelivery: 'manual', isForceUpdate })
  const ui = useUiStore()
  expect(ui.showAppUpdateDesktopModal).toBe(false)
  isInMeeting.value = false
  // The watcher runs in Vue's next flush, not within the assignment.
  await nextTick()
  expect(ui.showAppUpdateDesktopModal).toBe(true)
})

describe('a silent shell update', () => {
  it('downloads, offers its button, and is installed on demand', async () => {
    const shell = openShell()
    await check(SILENT)
    const ui = useUiStore()
    expect(shell.start).toHaveBeenCalledWith(FEED)
    expect([ui.showShellUpdateButton, ui.showAppUpdateDesktopModal]).toEqual([true, false])
    expect(await versions.installShellUpdate()).toBe(true)
    expect(reports()).toEqual([
      'shell_update_download_started',
      'shell_update_download_succeeded',
      'shell_update_install_requested',
    ])
  })

  it('opens the dialog ready to install when it is forced', async () => {
    // A package that is already there is offered without a start call, and the force flag opens
    // the dialog in place of the button.
    openShell({ phase: 'downloaded' })
    await check({ ...SILENT, isForceUpdate: true })
    const ui = useUiStore()
    expect(ui.showShellUpdateButton).toBe(false)
    expect(ui.showAppUpdateDesktopModalInfo).toMatchObject({ versionCode: 200, shellUpdateReady: true })
  })

  it('once offered in a tab only joins what the shell is doing', async () => {
    const shell = openShell()
    await check(SILENT)
    const ui = useUiStore()
    // Hidden by hand, so that a button seen later must come from a later check.
    ui.showShellUpdateButton = false
    // The update has been offered once, so the second check may only join a download. An idle
    // shell has none, and nothing happens.
    shell.status.phase = 'idle'
    await check(SILENT)
    expect([shell.start.mock.calls.length, ui.showShellUpdateButton]).toEqual([1, false])

    // Now there is a download to join: the check subscribes to the shell, and the 'downloaded'
    // event brings the button back without a second start call.
    shell.status.phase = 'downloading'
    await check(SILENT)
    shell.tell({ type: 'status', status: { ...shell.status, phase: 'downloaded' } })
    expect([shell.start.mock.calls.length, ui.showShellUpdateButton]).toEqual([1, true])
  })

  it.each<[string, Partial<ShellUpdateStatus>, string]>([
    ['the store keeps the shell up to date', { supported: false, channel: 'mas' }, 'channel_mas'],
    [
      'the shell is under development',
      { supported: false, developmentDisabled: true },
      'development_disabled',
    ],
  ])('gives way to the dialog when %s', async (_name, status, reason) => {
    openShell(status)
    await check(SILENT)
    expect(useUiStore().showAppUpdateDesktopModalInfo).toMatchObject({ shellUpdateReady: false })
    // The second row keeps the channel 'direct', so its reason shows that developmentDisabled is
    // looked at before the channel.
    expect(reports()).toEqual([`shell_update_fallback_manual ${reason}`])
  })

  // The refused rows have no address, no https, no closing slash, a package file before the slash,
  // or a store page. The last row shows that outer spaces, a scheme in capitals and a query are
  // accepted.
  it.each([
    [undefined, false],
    ['http://updates.example/win/', false],
    ['https://updates.example/win', false],
    ['https://updates.example/win/latest.yml/?v=1', false],
    ['https://apps.apple.com/app/', false],
    ['https://play.google.com/store/apps/', false],
    ['https://apps.microsoft.com/detail/', false],
    [' HTTPS://updates.example/win/?channel=a ', true],
  ])('takes a feed from %s: %s', async (downloadUrl, isFeed) => {
    const shell = openShell()
    await check({ ...SILENT, downloadUrl })
    expect(shell.start).toHaveBeenCalledTimes(isFeed ? 1 : 0)
    expect(reports().includes('shell_update_download_failed invalid_feed_url')).toBe(!isFeed)
    // The update is not forced, so a refused feed is reported but opens no dialog.
    expect(useUiStore().showAppUpdateDesktopModal).toBe(false)
  })

  it('takes no feed from a text that is too long for an address', async () => {
    const shell = openShell()
    // 1100 times 'a/' makes 2200 characters, over the limit of 2048, in a text that would
    // otherwise pass as a feed root.
    await check({ ...SILENT, downloadUrl: `https://updates.example/${'a/'.repeat(1100)}` })
    expect(shell.start).not.toHaveBeenCalled()
  })

  it('tells a failure during its start call once', async () => {
    const shell = openShell()
    const failed = { ...READY, phase: 'error' as const, errorMessage: 'net::ERR_TIMED_OUT' }
    shell.start.mockImplementation(async () => {
      // The event arrives while the start call is still open, so the watcher leaves it alone and
      // only the returned result is handled.
      shell.tell({ type: 'status', status: failed })
      return { ok: false, code: 'start_failed', status: failed }
    })
    await check({ ...SILENT, isForceUpdate: true })
    // 'start_failed' is passed over and the status has no code, so the reason is read from its
    // message: 'net::ERR_TIMED_OUT' gives ERR_TIMED_OUT.
    expect(reports()).toEqual(['shell_update_download_started', 'shell_update_download_failed ERR_TIMED_OUT'])
    expect(useUiStore().showAppUpdateDesktopModalInfo).toMatchObject({ shellUpdateReady: false })
  })

  it('stops loading a package that keeps failing, until the shell has changed', async () => {
    // The age of a block is counted with Date.now(), so faking the date is enough, and real timers
    // go on serving the awaited work.
    vi.useFakeTimers({ toFake: ['Date'] })
    let shell = openShell()
    const fail = async () => ({ ok: false, code: 'ERR_CHECKSUM_MISMATCH', status: READY })
    const attempts = async () => {
      // The count starts at zero for each attempt, so the result is 1 when the package was tried
      // and 0 when it was blocked.
      shell.start.mockClear().mockImplementation(fail)
      await check(SILENT)
      return shell.start.mock.calls.length
    }
    const later = (days: number) => vi.setSystemTime(Date.now() + days * 86_400_000)
    // The first failure blocks the package for 7 days, so the second check makes no start call.
    expect([await attempts(), await attempts()]).toEqual([1, 0])
    // After exactly 7 days the age is no longer below the limit, and one more try is allowed. It
    // fails as the second one, which blocks this shell version without end, as the check 400 days
    // later shows.
    later(7)
    expect(await attempts()).toBe(1)
    later(400)
    expect(await attempts()).toBe(0)
    expect(useUiStore().showAppUpdateDesktopModal).toBe(false)

    // Only a new store reads the shell again and finds version code 101. Blocks are stored per
    // version code, so the old failures don't count for it.
    disposePinia(pinia)
    setActivePinia((pinia = createPinia()))
    shell = openShell({}, 101)
    expect(await attempts()).toBe(1)
    vi.useRealTimers()
  })

  it('sends people to the download page when its package is not signed by us', async () => {
    const shell = openShell()
    // The start call rejects, so the client makes a message of the error, 'Error: x is not signed
    // by the application owner', and finds the signature text inside it. This dialog opens
    // although the update is not forced.
    shell.start.mockRejectedValue(new Error('x is not signed by the application owner'))
    await check(SILENT)
    expect(useUiStore().showAppUpdateDesktopModalInfo).toMatchObject({
      desktopUpdateDelivery: 'manual',
      downloadUrl: expect.stringMatching(/download\/$/),
    })
  })

  it('that can’t be installed opens the download page', async () => {
    const shell = openShell()
    // Nothing has been downloaded or even offered, so the call ends before it reaches the shell.
    expect(await versions.installShellUpdate()).toBe(false)
    await check(SILENT)
    shell.quitAndInstall.mockResolvedValue({ ok: false, code: 'busy' })
    // The second call meets an installation under way and returns false at once, so the shell is
    // asked once and the download page opens once.
    expect(await Promise.all([versions.installShellUpdate(), versions.installShellUpdate()])).toEqual([
      false,
      false,
    ])
    expect(shell.quitAndInstall).toHaveBeenCalledOnce()
    expect(shell.openExternalUrl).toHaveBeenCalledOnce()
    expect(reports()).toContain('shell_update_install_failed busy')
  })

  it('is reported as done by a later start', async () => {
    openShell()
    await check(SILENT)
    // Drops the reports of the download, so that only those of the later starts are counted.
    track.mockClear()
    // The shell still has the version that made the download, so there is no advance to report.
    await versions.reconcileShellUpdateAdvance('windows', 100)
    expect(track).not.toHaveBeenCalled()
    await versions.reconcileShellUpdateAdvance('windows', 200)
    // The same advance must not be reported by a second start.
    await versions.reconcileShellUpdateAdvance('windows', 200)
    expect(track.mock.calls).toEqual([
      [
        'shell_update_version_advanced',
        {
          platform: 'windows',
          shell_channel: 'direct',
          from_shell_version_code: 100,
          current_shell_version_code: 200,
          target_version_code: 200,
          days_since_download: 0,
        },
        { type: 'shell_update', group: 'desktop_update' },
      ],
    ])
  })
})

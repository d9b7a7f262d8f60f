/*
 * Draws the update dialogs on real stores and drives them as a user would: `offer` puts an offer
 * into the store, `confirm` presses the main button. The outside world is replaced at three
 * places: the version helpers, the distribution and the desktop bridge. What reaches it is
 * collected in `outside`, `errors` and the mocks of `shell`, which every test starts with afresh.
 * Timers are faked so that the delay after closing can be stepped through.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { toast } from '@/kit/toast'
import { DOWNLOAD_PAGE_URL } from '@/core/region'
import { type AppUpdateInfo, useUiStore } from '@/core/ui'
import { t } from '@/locales'
import type { ShellUpdateEvent, ShellUpdateResult, ShellUpdateStatus } from '@shared/desktop/updates'
import type { ShellUpdateBridge } from '@shared/desktopApi'
import { draw, type Screen, settle } from '../testing/screen'
import UpdateDialogs from './UpdateDialogs.vue'

/**
 * Hoisted, since the mock factories below run before the rest of this module and refer to it.
 */
const outside = vi.hoisted(() => ({
  opened: [] as string[],
  tracked: [] as string[],
  isBundleTaken: true,
  isFromPlayStore: false,
}))

vi.mock(import('@/core/versions'), async (original) => ({
  ...(await original()),
  isShellAutoUpdateAvailable: () => true,
  openUrlInOtherBrowser: async (url: string) => void outside.opened.push(url),
  // A missing bundle fails whatever the flag says; one that is there succeeds only while
  // `isBundleTaken` holds.
  applyLiveUpdateBundle: async (bundle: unknown) => Boolean(bundle) && outside.isBundleTaken,
  // Leaves the bare name when there is no code, otherwise name and code with a space between them.
  trackShellUpdateEvent: (name: string, _info: unknown, _status?: unknown, code?: string | null) =>
    void outside.tracked.push(`${name} ${code ?? ''}`.trim()),
}))
vi.mock(import('@/kit/distribution'), () => ({
  GOOGLE_PLAY_URL: 'https://store.example/app',
  isGooglePlayDistribution: () => outside.isFromPlayStore,
}))

const FEED = 'https://updates.example/feed/'
const SILENT = { platform: 'windows', desktopUpdateDelivery: 'silent_download', downloadUrl: FEED } as const

/**
 * By default a supported updater that holds no package, so a test names only what differs.
 */
const statusOf = (changes: Partial<ShellUpdateStatus> = {}): ShellUpdateStatus => ({
  supported: true,
  channel: 'direct',
  phase: 'idle',
  currentVersion: '3.0.0',
  developmentDisabled: false,
  percent: null,
  errorCode: null,
  errorMessage: null,
  ...changes,
})

/**
 * A real set instead of a mock, so that a test can send events to whoever listens and count who is
 * left.
 */
const listeners = new Set<(event: ShellUpdateEvent) => void>()
const shell = {
  getStatus: vi.fn<ShellUpdateBridge['getStatus']>(),
  start: vi.fn<ShellUpdateBridge['start']>(),
  quitAndInstall: vi.fn<ShellUpdateBridge['quitAndInstall']>(),
  onEvent(listener: (event: ShellUpdateEvent) => void) {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  },
}

let screen: Screen
let errors: unknown[]

beforeEach(async () => {
  // Changed in place, because the mocked functions keep reading this very object.
  Object.assign(outside, { opened: [], tracked: [], isBundleTaken: true, isFromPlayStore: false })
  errors = []
  // Only these two are faked. `press` waits for `Date.now()` to move on, which a faked clock would
  // not do by itself.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(toast, 'error').mockImplementation((message) => errors.push(message) as never)
  shell.getStatus.mockReset().mockResolvedValue(statusOf())
  // The default start answers with a package in hand, so confirming a silent offer goes straight
  // on to the installation.
  shell.start.mockReset().mockResolvedValue({ ok: true, status: statusOf({ phase: 'downloaded' }) })
  shell.quitAndInstall.mockReset().mockResolvedValue({ ok: true })
  vi.stubGlobal('desktopAPI', { shellUpdate: shell })
  screen = await draw(UpdateDialogs)
})
afterEach(() => {
  screen.close()
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

type Offer = Omit<AppUpdateInfo, 'versionCode'>

/**
 * Phone platforms go to the one dialog; everything else, web and 'other' included, goes to the
 * desktop one.
 */
async function offer(given: Offer): Promise<void> {
  const info = { versionCode: 2, versionName: '3.1', ...given }
  const isPhone = ['ios', 'android', 'mobile'].includes(info.platform)
  useUiStore().$patch(
    isPhone
      ? { showAppUpdateModal: true, showAppUpdateModalInfo: info }
      : { showAppUpdateDesktopModal: true, showAppUpdateDesktopModalInfo: info },
  )
  await settle()
}
const isOpen = (): boolean => useUiStore().showAppUpdateModal || useUiStore().showAppUpdateDesktopModal

async function confirm(): Promise<void> {
  // Relies on the main button being the last one drawn.
  await screen.press(screen.buttons().at(-1)!)
  // Moves no time, but lets the promises behind the click settle.
  await vi.advanceTimersByTimeAsync(0)
}

// Force takes Close and Cancel away except for web, which keeps Close. The silent offer with a
// ready package is not forced, yet shows its one button only.
it.each<[Offer, string[]]>([
  [{ platform: 'ios' }, ['Close', 'Cancel', 'Update now']],
  [{ platform: 'ios', isForceUpdate: true }, ['Update now']],
  [{ platform: 'web', isForceUpdate: true }, ['Close', 'Confirm']],
  [{ platform: 'mac', isForceUpdate: true }, ['Update now']],
  [{ ...SILENT, shellUpdateReady: true }, ['Install and restart']],
  [{ platform: 'other' }, ['Close', 'Cancel', 'Confirm']],
  [{ platform: 'other', isForceUpdate: true }, ['Update now']],
])('offers for %j the buttons %j', async (info, buttons) => {
  await offer(info)
  expect(screen.buttons()).toEqual(buttons)
})

// A forced offer opens its page and stays, so the user can't get past it; an optional one closes.
// Without an address the download page is used, and spaces around an address are dropped.
it.each<[Offer, { opened: string[]; staysOpen: boolean }]>([
  [{ platform: 'web' }, { opened: [], staysOpen: false }],
  [{ platform: 'android' }, { opened: [DOWNLOAD_PAGE_URL], staysOpen: false }],
  [
    { platform: 'ios', isForceUpdate: true, downloadUrl: 'https://a.example/' },
    { opened: ['https://a.example/'], staysOpen: true },
  ],
  [
    { platform: 'windows', downloadUrl: ' https://a.example/ ' },
    { opened: ['https://a.example/'], staysOpen: false },
  ],
  [
    { platform: 'mac', isForceUpdate: true },
    { opened: [DOWNLOAD_PAGE_URL], staysOpen: true },
  ],
])('confirming %j gives %j', async (info, outcome) => {
  await offer(info)
  await confirm()
  expect({ opened: outside.opened, staysOpen: isOpen() }).toEqual(outcome)
  expect(errors).toEqual([])
})

it('sends an app from the Play store to its listing, whatever the offer names', async () => {
  outside.isFromPlayStore = true
  await offer({ platform: 'android', downloadUrl: 'https://a.example/app.apk' })
  await confirm()
  expect(outside.opened).toEqual(['https://store.example/app'])
})

// Neither case may end quietly: the first has no bundle at all, the second has one that is turned
// down.
it.each([undefined, { id: 'refused' }])(
  'says that nothing was updated with the bundle %j',
  async (bundle) => {
    outside.isBundleTaken = false
    await offer({ platform: 'mobile', isForceUpdate: true, capUpdateBundle: bundle })
    await confirm()
    expect(errors).toEqual([t('update.updateFailed')])
    // No brackets around the name: the button is in use again, so the user can retry.
    expect(screen.buttons()).toEqual(['Update now'])
  },
)

// Cancel starts the 300 ms after which the old offer is forgotten. The second offer comes within
// them and must call that off, or the 1000 ms here would wipe it.
it('keeps an offer that arrives while the one before is still closing', async () => {
  await offer({ platform: 'mac' })
  await screen.press('Cancel')
  await offer({ platform: 'mac', isForceUpdate: true })
  await vi.advanceTimersByTimeAsync(1000)
  expect(useUiStore().showAppUpdateDesktopModalInfo?.isForceUpdate).toBe(true)
})

describe('a shell that updates itself', () => {
  it('shows the progress, cannot be left meanwhile, and installs', async () => {
    let finish!: (result: ShellUpdateResult) => void
    // The download stays pending until `finish` is called, which leaves room to look at the dialog
    // in between.
    shell.start.mockReturnValue(new Promise((resolve) => (finish = resolve)))
    await offer(SILENT)
    await confirm()
    // Reaches the listener that `download` has registered before starting; 37.4 is shown as 37%.
    for (const listener of listeners) listener({ type: 'progress', percent: 37.4, transferred: 1, total: 3 })
    await settle()
    expect(screen.buttons()).toEqual(['[Downloading 37%]'])
    expect(shell.quitAndInstall).not.toHaveBeenCalled()

    finish({ ok: true, status: statusOf({ phase: 'downloaded' }) })
    await vi.advanceTimersByTimeAsync(0)
    expect(shell.start).toHaveBeenCalledExactlyOnceWith(FEED)
    expect(shell.quitAndInstall).toHaveBeenCalledOnce()
    expect([outside.opened, errors]).toEqual([[], []])
  })

  it('installs a package that it already holds without another download', async () => {
    shell.getStatus.mockResolvedValue(statusOf({ phase: 'downloaded' }))
    await offer(SILENT)
    // Already known before confirming, because opening the dialog reads the status.
    expect(screen.buttons()).toEqual(['Install and restart'])
    await confirm()
    expect(shell.start).not.toHaveBeenCalled()
    expect(shell.quitAndInstall).toHaveBeenCalledOnce()
  })

  // Each row fails at another step of `download`: the blank feed before starting, the refusal on
  // `ok`, the missing package after a second look at the status, and the broken bridge by its own
  // rejection.
  it.each<[string, () => unknown, Partial<Offer>?]>([
    ['no feed', () => {}, { downloadUrl: ' ' }],
    ['a failed download', () => shell.start.mockResolvedValue({ ok: false, status: statusOf() })],
    ['a download without a package', () => shell.start.mockResolvedValue({ ok: true, status: statusOf() })],
    ['a broken bridge', () => shell.start.mockRejectedValue(new Error('gone'))],
  ])('ends at the download page after %s', async (_name, arrange, changes) => {
    arrange()
    await offer({ ...SILENT, ...changes })
    await confirm()
    expect([outside.opened, errors]).toEqual([[DOWNLOAD_PAGE_URL], [t('update.updateFailed')]])
    expect(shell.quitAndInstall).not.toHaveBeenCalled()
    // The offer is not forced, so the dialog has closed; once the closing delay is over, the
    // listener must be gone too.
    await vi.advanceTimersByTimeAsync(300)
    expect(listeners.size).toBe(0)
  })

  it('reports a refused installation', async () => {
    shell.quitAndInstall.mockResolvedValue({ ok: false })
    await offer(SILENT)
    await confirm()
    // The refusal carries no code, so the default one is reported.
    expect(outside.tracked.at(-1)).toBe('shell_update_install_failed quit_and_install_failed')
    expect([outside.opened, errors]).toEqual([[DOWNLOAD_PAGE_URL], [t('update.updateFailed')]])
  })

  it('promises no restart in a store build, and opens the download page instead of the feed', async () => {
    shell.getStatus.mockResolvedValue(statusOf({ supported: false }))
    await offer(SILENT)
    expect(screen.find('.update-hint')).toBeNull()
    await confirm()
    // No error is expected: an unsupported updater is a regular way to the download page, not a
    // failure.
    expect([outside.opened, errors]).toEqual([[DOWNLOAD_PAGE_URL], []])
  })
})

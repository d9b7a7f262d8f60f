/*
 * Runs `useAppRating` against a pretended shell and checks which store call it makes and when it
 * holds back. The object `shell` says which system and channel the mocks report and collects the
 * requests in `asked`. The code under test keeps its two times in localStorage, so every test
 * starts with that emptied, a new Pinia and a signed-in user. Time moves only where a test sets
 * it.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { useAuthStore } from '@/core/account'
import { meetingPort } from '@/core/meeting'
import { connectPort } from '@/core/port'
import { useUiStore } from '@/core/ui'
import { useAppRating } from './useAppRating'

const DAY_MS = 24 * 60 * 60 * 1000

/**
 * Mock factories run while the imports are loaded, before an ordinary constant of this file would
 * have its value; hence `vi.hoisted`.
 */
const shell = vi.hoisted(() => ({ system: '', channel: '', asked: [] as string[], answer: async () => {} }))
vi.mock('@/core/platform', async (original) => ({
  ...(await original<object>()),
  isIosApp: () => shell.system === 'ios',
  isAndroidApp: () => shell.system === 'android',
  getAppPlatform: () => shell.channel,
  desktopApi: () => ({ platform: shell.system }),
  isNativeFeatureSupported: () => true,
  phonePlugin: () => ({ requestReview: () => (shell.asked.push('prompt'), shell.answer()) }),
}))
vi.mock('@/core/versions', () => ({
  useVersionStore: () => ({ distributionChannel: shell.channel }),
  // Keeps just the scheme of the address, so the table below doesn't depend on the product
  // numbers.
  openUrlInOtherBrowser: async (url: string) => shell.asked.push(new URL(url).protocol),
}))

beforeEach(() => {
  setActivePinia(createPinia())
  localStorage.clear()
  Object.assign(shell, { system: 'ios', channel: '', asked: [], answer: async () => {} })
  // Promises and timers stay real; only the clock stands still.
  vi.useFakeTimers({ toFake: ['Date'] })
  vi.spyOn(useAuthStore(), 'isAuthenticated', 'get').mockReturnValue(true)
  for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

// A channel has to match exactly: 'google_play' is not 'google' and gets nothing. The desktop
// bridge here has no review call, so 'darwin' from 'official' has no target either.
it.each([
  ['ios', '', true, ['itms-apps:']],
  ['android', 'google', true, ['prompt']],
  ['android', 'google_play', false, []],
  ['win32', 'microsoft_store', true, ['ms-windows-store:']],
  ['win32', 'official', false, []],
  ['darwin', 'official', false, []],
])('on %s from "%s" offers a rating: %s, through %j', async (system, channel, isOffered, asked) => {
  Object.assign(shell, { system, channel })
  const rating = useAppRating()
  await rating.requestRating()
  expect([rating.isSupportedAppRatingPlatform.value, shell.asked]).toEqual([isOffered, asked])
  expect(localStorage.getItem('last_rate_time') !== null).toBe(isOffered)
})

it('asks by itself from the second opening on, every 30 days, and never over an update or a meeting', async () => {
  const { showRatingOnAppOpen } = useAppRating()
  async function promptsAfter(days: number): Promise<number> {
    vi.setSystemTime(Date.now() + days * DAY_MS)
    await showRatingOnAppOpen()
    // Empties the list, so each count covers one opening.
    return shell.asked.splice(0).length
  }
  // The blocked screen is checked first, so this opening isn't even noted as the first one.
  useUiStore().showAppUpdateModal = true
  expect(await promptsAfter(0)).toBe(0)
  useUiStore().showAppUpdateModal = false
  // The first opening is noted, the second finds no earlier rating and asks. After 29 days the
  // cooldown still holds; one more makes exactly 30, which is no longer less than the limit.
  const prompts = [
    await promptsAfter(0),
    await promptsAfter(0),
    await promptsAfter(29),
    await promptsAfter(1),
  ]
  expect(prompts).toEqual([0, 1, 0, 1])

  onTestFinished(connectPort(meetingPort, { isInMeeting: () => true }))
  expect(await promptsAfter(30)).toBe(0)
})

it('asks once at a time, and a request that failed starts no cooldown', async () => {
  const { requestOnboardingReview } = useAppRating()
  shell.answer = () => Promise.reject(new Error('no store'))
  // The second call comes while the first still waits for the store, and `isPrompting` turns it
  // away.
  expect(await Promise.all([requestOnboardingReview(), requestOnboardingReview()])).toEqual([false, false])
  expect(shell.asked).toEqual(['prompt'])

  shell.answer = async () => {}
  // The failure stored no time, so this request goes through; its own time then stops the next.
  expect([await requestOnboardingReview(), await requestOnboardingReview()]).toEqual([true, false])
})

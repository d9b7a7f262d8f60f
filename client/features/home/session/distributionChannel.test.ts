/*
 * Reports the same client three times with different users, while monitoring and analytics are
 * mocked, and counts the calls that each receives.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { capturePostHogEvent, registerPostHogProperties } from '@/core/analytics'
import { ensureArmsInitialized, trackArmsCustomEvent } from '@/core/diagnostics'
import { reportDistributionChannel } from './distributionChannel'

vi.mock(import('@/core/analytics'), async (original) => ({
  ...(await original()),
  capturePostHogEvent: vi.fn<() => boolean>(),
  registerPostHogProperties: vi.fn<() => boolean>(),
}))
vi.mock(import('@/core/diagnostics'), async (original) => ({
  ...(await original()),
  ensureArmsInitialized: vi.fn<() => void>(),
  trackArmsCustomEvent: vi.fn<() => boolean>(),
}))

const client = {
  platform: 'web',
  distributionChannel: 'official',
  installChannelRaw: null,
  nativeAppVersion: null,
  nativeAppVersionCode: null,
  versionDisplay: 'v3.0.0',
  userName: null,
}

beforeEach(() => sessionStorage.clear())

it('names each user to monitoring, counts the client once, and tries analytics until it is ready', () => {
  // The first report finds analytics not ready, so it captures nothing and sets no mark. The
  // second registers and captures, and the third finds the mark: two registrations, one event.
  vi.mocked(registerPostHogProperties).mockReturnValueOnce(false).mockReturnValue(true)
  vi.mocked(capturePostHogEvent).mockReturnValue(true)
  // The user is no part of the mark's key, so a change of user does not count the client again.
  for (const userName of [null, '7', '8']) reportDistributionChannel({ ...client, userName })
  expect(vi.mocked(ensureArmsInitialized).mock.calls.map(([who]) => who?.userName)).toEqual([null, '7', '8'])
  expect(trackArmsCustomEvent).toHaveBeenCalledOnce()
  expect(registerPostHogProperties).toHaveBeenCalledTimes(2)
  expect(capturePostHogEvent).toHaveBeenCalledOnce()
})

/*
 * Runs the device list and the sign-in at the device limit against spied list and revoke calls,
 * with no service and no component. Both composables live in an effect scope made before a test
 * and stopped after it, which also ends the list's clock. Time is faked from a fixed moment, so
 * waits and expiry move when a test advances it. A test must queue its list answer before it opens
 * a composable, because the first request goes out during set-up.
 */
import { createPinia, disposePinia, type Pinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createApp, effectScope, type EffectScope, nextTick } from 'vue'
import { type DeviceSession, deviceSessionApi, type DeviceSessionPage, useAuthStore } from '@/core/account'
import { BusinessError } from '@/core/http'
import { t } from '@/locales'
import { useDeviceLimitLogin } from './useDeviceLimitLogin'
import { useDeviceSessions } from './useDeviceSessions'

const NOW = new Date('2026-03-01T10:00:00Z')

const session = (sessionId: string, more: Partial<DeviceSession> = {}): DeviceSession => ({
  sessionId,
  deviceName: `Device ${sessionId}`,
  lastActiveAt: null,
  isCurrent: false,
  canRevoke: true,
  ...more,
})
/**
 * Each character of ids becomes one session, so 'ab' stands for devices a and b; more overrides
 * the counts or adds a cursor.
 */
const page = (ids: string, more: Partial<DeviceSessionPage> = {}): DeviceSessionPage => ({
  sessions: [...ids].map((id) => session(id)),
  activeCount: ids.length,
  maxDevices: 5,
  ...more,
})
/**
 * Shaped like a failed request: the status under response, the body in responseData.
 */
const failure = (status: number, data?: object): unknown =>
  Object.assign(new Error('refused'), { response: { status }, responseData: data })

let pinia: Pinia
let scope: EffectScope
const list = vi.spyOn(deviceSessionApi, 'list')
const revoke = vi.spyOn(deviceSessionApi, 'revoke')

/**
 * Advancing by 0 ms lets pending promises go on without moving the clock; nextTick then lets Vue's
 * watchers run.
 */
async function settle(): Promise<void> {
  await vi.advanceTimersByTimeAsync(0)
  await nextTick()
}

beforeEach(() => {
  vi.useFakeTimers({ now: NOW })
  list.mockReset()
  revoke.mockReset()
  pinia = createPinia()
  // Installing it on an app makes it the active store root, so useAuthStore works outside a
  // component.
  createApp({}).use(pinia)
  scope = effectScope()
})
afterEach(() => {
  scope.stop()
  disposePinia(pinia)
  vi.useRealTimers()
})

describe('the device list', () => {
  const open = () => scope.run(() => useDeviceSessions({ managementToken: 'held' }))!

  it('appends pages without doubles, and lets a reload overtake a load', async () => {
    list.mockResolvedValueOnce(page('ab', { nextCursor: 'next' }))
    const devices = open()
    await settle()
    // Device b stands on both pages and must show once.
    list.mockResolvedValueOnce(page('bc'))
    await devices.refresh(true)
    const ids = () => devices.page.value?.sessions.map(({ sessionId }) => sessionId).join('')
    expect(ids()).toBe('abc')

    let late = (_page: DeviceSessionPage): void => {}
    // The first reload hangs until late is called, while the second one, started after it, is
    // answered at once.
    list.mockReturnValueOnce(new Promise((resolve) => (late = resolve)))
    list.mockResolvedValueOnce(page('xy'))
    const overtaken = devices.refresh()
    await devices.refresh()
    late(page('old'))
    await overtaken
    expect([ids(), devices.loading.value]).toEqual(['xy', false])
  })

  it('holds everything back for as long as the service asks, and for good after an expiry', async () => {
    list.mockRejectedValueOnce(failure(429, { retryAfterSeconds: 3 }))
    const devices = open()
    await settle()
    expect([devices.retrySeconds.value, devices.disabled.value]).toEqual([3, true])
    // Within the wait, refresh returns before it asks, so the count of calls stays at 1.
    await devices.refresh()
    expect(list).toHaveBeenCalledTimes(1)
    // The list's clock ticks once a second, so after 3000 ms the remaining wait is 0 and the next
    // request goes out.
    await vi.advanceTimersByTimeAsync(3000)
    list.mockRejectedValueOnce(failure(401))
    await devices.refresh()
    expect(devices.expired.value).toBe(true)
    await devices.refresh()
    expect(list).toHaveBeenCalledTimes(2)
  })
})

describe('a sign-in at the device limit', () => {
  const success = vi.fn<(names: string[]) => void>()
  const completeDeviceLogin = vi.fn<() => Promise<unknown>>()

  // The record must be in the store before the composable is created, which reads it at once to
  // obtain the token for its first request.
  async function open(ids: string) {
    const auth = useAuthStore()
    Object.assign(auth, { completeDeviceLogin })
    auth.loginManagement = {
      managementToken: 'held',
      managementExpiresAt: Date.now() + 60_000,
      activeCount: ids.length,
      maxDevices: 5,
      region: 'global',
      method: 'email',
      attempt: 1,
    }
    list.mockResolvedValue(page(ids))
    const expired = vi.fn<() => void>()
    const login = scope.run(() => useDeviceLimitLogin({ completing: () => {}, success, expired }))!
    await settle()
    const choose = (...chosen: string[]): void => {
      for (const id of chosen) login.choose(login.page.value!.sessions.find((one) => one.sessionId === id)!)
    }
    return { auth, login, choose, expired }
  }
  beforeEach(() => {
    success.mockReset()
    completeDeviceLogin.mockReset().mockResolvedValue('token')
  })

  it('asks for as many devices as are too many, and signs out no more than it must', async () => {
    const { login, choose } = await open('abcdefg')
    choose('a', 'b')
    // Seven active with a limit of 5 need 7 - 5 + 1 = 3 sign-outs before one more fits.
    expect([login.required.value, login.canSubmit.value]).toEqual([3, false])
    choose('c')
    // The service reports 4 of 5 after the first sign-out, so b and c are kept.
    revoke.mockResolvedValueOnce({ activeCount: 4, maxDevices: 5 })
    await login.submit()
    expect(revoke.mock.calls.map(([, id]) => id)).toEqual(['a'])
    expect(success).toHaveBeenCalledWith(['Device a'])
    expect(login.phase.value).toBe('done')
  })

  it('retries only the completion when that alone has failed', async () => {
    const { login, choose } = await open('abcde')
    choose('b')
    revoke.mockResolvedValue({ activeCount: 4, maxDevices: 5 })
    completeDeviceLogin.mockRejectedValueOnce(new Error('network'))
    await login.submit()
    expect([login.phase.value, login.notice.value]).toEqual([
      'completeFailed',
      "The device was logged out, but sign-in didn't finish. Try again.",
    ])
    // The phase is still completeFailed, so this run skips the sign-outs.
    await login.submit()
    expect(revoke).toHaveBeenCalledTimes(1)
    expect(success).toHaveBeenCalledWith(['Device b'])
  })

  it.each([
    ['abcde', 'b', ''],
    ['abcdefg', 'bcd', 'cd'],
  ])('goes on from %s when only the answer to the first sign-out was lost', async (ids, picked, left) => {
    const { login, choose } = await open(ids)
    choose(...picked)
    revoke.mockRejectedValueOnce(new Error('network'))
    // The list read after the failure lacks b, which shows that the sign-out had worked. With
    // seven devices, 6 remain, 2 are required, and c and d stay chosen.
    list.mockResolvedValue(page(ids.replace('b', '')))
    await login.submit()
    expect([login.phase.value, login.notice.value, login.selected.value.join('')]).toEqual([
      'ready',
      '',
      left,
    ])
    revoke.mockResolvedValue({ activeCount: 4, maxDevices: 5 })
    await login.submit()
    expect(revoke.mock.calls.filter(([, id]) => id === 'b')).toHaveLength(1)
    expect(success).toHaveBeenCalledWith(left ? ['Device b', 'Device c'] : ['Device b'])
  })

  it('takes no device for signed out that only stands on a later page', async () => {
    const { login, choose } = await open('abcde')
    choose('e')
    revoke.mockRejectedValueOnce(new Error('network'))
    // With a further page to come, the absence of e proves nothing, so the failure stays. Loading
    // that page brings e back into the selection.
    list.mockResolvedValue(page('abc', { activeCount: 5, nextCursor: 'next' }))
    await login.submit()
    expect([login.phase.value, login.notice.value]).toEqual(['revokeFailed', t('deviceLimit.revokeFailed')])
    list.mockResolvedValue(page('de', { activeCount: 5 }))
    await login.refresh(true)
    revoke.mockResolvedValue({ activeCount: 4, maxDevices: 5 })
    await login.submit()
    expect(success).toHaveBeenCalledWith(['Device e'])
  })

  it('loads no list into a sign-out when the line comes back at that moment', async () => {
    const { login, choose } = await open('abcde')
    choose('a')
    revoke.mockImplementationOnce(async () => {
      // The sign-out is still running here, so this refresh must send no request.
      await login.refresh()
      return { activeCount: 4, maxDevices: 5 }
    })
    await login.submit()
    expect([list.mock.calls.length, login.phase.value]).toEqual([1, 'done'])
  })

  it('starts over when somebody else took the free place', async () => {
    const { auth, login, choose } = await open('abcde')
    choose('a')
    revoke.mockResolvedValue({ activeCount: 4, maxDevices: 5 })
    completeDeviceLogin.mockImplementationOnce(async () => {
      // The store gets a new token for the same attempt, which is how the run knows that the
      // refusal still concerns it.
      auth.loginManagement = { ...auth.loginManagement!, managementToken: 'held anew' }
      throw new BusinessError('full', {
        businessCode: 1010,
        responseData: { managementToken: 'held anew', managementExpiresAt: Date.now() + 60_000 },
      })
    })
    await login.submit()
    await settle()
    expect([login.phase.value, login.selected.value]).toEqual(['idle', []])
    expect(login.notice.value).toBe('Another device took the free slot. Choose again.')
  })

  it('gives up when its permission has run out', async () => {
    const { login, choose, expired } = await open('abcde')
    choose('a')
    // One second past the 60 seconds that the record is good for.
    await vi.advanceTimersByTimeAsync(61_000)
    await login.submit()
    expect(expired).toHaveBeenCalledOnce()
    expect([login.phase.value, revoke.mock.calls.length]).toEqual(['expired', 0])
  })
})

/*
 * Takes the auth store through sign-in, sign-out, account deletion and the user record, against a
 * faked service. A test usually sets the service's answers with `serve`, puts a credential in
 * place with `store`, acts on the store, then compares the stored credential with the calls that
 * went out. Stores are created by their first use, so whatever a test writes to storage before
 * that is what they restore. The credential record, the two web storages and the current `pinia`
 * are shared state, which is why the setup empties the record and opens a new client each time.
 */
import { AxiosError } from 'axios'
import { createPinia, disposePinia, type Pinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { createApp } from 'vue'
import { commitAuthCredentials, runAuthCommit } from '../credentials/commit'
import { readCredentials } from '../credentials/record'
import {
  type FakeAnswer,
  fakeInterface,
  fakeService,
  ok,
  refused,
  type Responder,
  tokenOf,
} from '@/core/http/testing/fakeService'
import { startAndroidAppleBrowserLogin } from '../signin/appleBrowserLogin'
import { useAuthStore } from './authStore'
import { useAccountContextStore } from './contextStore'
import { deviceSessionApi } from './deviceSessionApi'
import { createPersistence } from './persistence'
import { whenSignedOut } from './signOut'
import { meetingPort } from '../meeting'
import { connectPort } from '../port'
import { useUiStore } from '../ui/uiStore'

// Only the step that opens the browser is replaced; the rest of the module stays real. Vitest
// hoists this call above the imports, so the store gets the replacement too.
vi.mock('../signin/appleBrowserLogin', async (original) => ({
  ...(await original<object>()),
  startAndroidAppleBrowserLogin: vi.fn<typeof startAndroidAppleBrowserLogin>(),
}))

/**
 * Ada's two tokens share id, region and `sid` but differ as strings, so they tell a comparison of
 * tokens from one of identities. Bob is another identity in the same region.
 */
const ADA = tokenOf({ id: 7, region: 'global', sid: 's1', loginType: 'google' })
const ADA_REFRESHED = tokenOf({ id: 7, region: 'global', sid: 's1', n: 2 })
const BOB = tokenOf({ id: 8, region: 'global', sid: 's2' })
const DOWN: FakeAnswer = { status: 500, body: {} }

/**
 * Commits a credential past the auth store, as a starting state or as a change the store has to
 * notice by itself. With `null` nobody is signed in.
 */
const store = (token: string | null, region = 'global') =>
  runAuthCommit((context) => commitAuthCredentials(token, context, region))

/** Answers by the end of the path; whatever has no answer of its own succeeds with nothing. */
function serve(answers: Record<string, FakeAnswer | Responder>) {
  const service = fakeService((call) => {
    // The first key in the order written wins, so `google/login` answers `/user/google/login`. An
    // answer given as a function is called anew for each request and may change between two calls.
    const answer = Object.entries(answers).find(([path]) => call.url?.endsWith(path))?.[1] ?? ok()
    return typeof answer === 'function' ? answer(call) : answer
  })
  // The paths are read when asked for, because calls keep arriving after `serve` has returned.
  return { ...service, paths: () => service.calls.map(({ url }) => url) }
}

let pinia: Pinia

/** Opens the client on what the storage holds. */
function start(): void {
  pinia = createPinia().use(createPersistence())
  // Pinia holds its plugins back until an app installs it, and installing also makes it the active
  // one. Without this app nothing would be restored from storage.
  createApp({}).use(pinia)
}

beforeEach(async () => {
  localStorage.clear()
  vi.stubGlobal('navigator', {
    userAgent: '',
    language: 'en-US',
    languages: ['en-US'],
    locks: {
      // The work runs at once and its result is handed back, so a commit never waits for a lock
      // here. Nothing keeps two callers apart either.
      request: (_name: string, _options: unknown, work: () => unknown) => work(),
      query: () => Promise.resolve({ held: [] }),
    },
  })
  fakeInterface()
  // The empty credential is committed before the client starts, so that no test begins with the
  // user of the one before.
  await store(null)
  start()
})
// Disposing stops the store's scope and with it the subscription to credentials. Otherwise stores
// of earlier tests would go on reacting to the commits of later ones.
afterEach(() => disposePinia(pinia))

describe('signing in', () => {
  it('stores the credential under the method, and asks a new user where they heard of us', async () => {
    const service = serve({ loginWithVerifyCodeAndInvite: ok({ token: ADA, newUser: true }) })
    const auth = useAuthStore()
    await auth.loginWithVerifyCode('phone', '123', '0000', ' FRIEND ')

    expect(readCredentials()).toMatchObject({ token: ADA, userId: '7' })
    expect(auth.isAuthenticated).toBe(true)
    // Ada's token says `google`, so `phone` shows that right after a sign-in the method just used
    // counts for more than the token.
    expect([auth.loginType, auth.lastLoginMethod, auth.lastLoginWasNewUser]).toEqual(['phone', 'phone', true])
    expect(auth.shouldAskRegistrationSource).toBe(true)
    // The invite code goes out trimmed: ' FRIEND ' is sent as 'FRIEND'.
    expect(JSON.parse(String(service.calls[0]?.data))).toEqual({
      type: 'phone',
      target: '123',
      code: '0000',
      inviteCode: 'FRIEND',
      deviceCountry: 'US',
    })
    expect(service.header('X-Device-Id')).toMatch(/^ci_/)
    auth.completeRegistrationSourceSurvey()
    expect(auth.shouldAskRegistrationSource).toBe(false)
  })

  // Each of these answers arrives as a success and still holds no usable token, the last one
  // because a phone number has to be bound first.
  it.each([[{}], [''], [42], ['garbage'], [null], [{ token: 42 }], [{ needBindPhone: true }]])(
    'fails on the answer %j, and leaves the user before signed in',
    async (answer) => {
      await store(BOB)
      const service = serve({ loginWithVerifyCodeAndInvite: ok(answer) })
      await expect(useAuthStore().loginWithVerifyCode('phone', '123', '0000')).rejects.toThrow(
        'No sign-in details',
      )
      expect(readCredentials().token).toBe(BOB)
      // A single call means that Bob's token was not revoked for a sign-in that came to nothing.
      expect(service.calls).toHaveLength(1)
    },
  )

  it('lets only the newest attempt through', async () => {
    serve({ 'google/login': ok(ADA), 'apple/login': ok(BOB) })
    const auth = useAuthStore()
    // Both attempts start before either is answered. The service accepts the first as well, yet
    // its result is dropped because a newer attempt exists, and `allSettled` keeps that rejection
    // from hiding the second result.
    const [first, second] = await Promise.allSettled([auth.googleLogin('g'), auth.appleLogin('a')])
    expect(first).toMatchObject({ reason: { message: 'login_cancelled' } })
    expect(second).toMatchObject({ value: BOB })
    expect(readCredentials().userId).toBe('8')
  })

  it.each([
    ['was only refreshed', ADA, ADA_REFRESHED, undefined],
    ['became another user’s', ADA, BOB, 'login_identity_changed'],
    ['was given up', ADA, null, 'login_identity_changed'],
  ])('looks whether the credential %s since the attempt began', async (_name, before, now, failure) => {
    serve({ 'google/login': ok(ADA) })
    await store(before)
    const auth = useAuthStore()
    // Beginning the attempt by hand leaves room to change the credential before the attempt is
    // used. A refreshed token still names `global:7` and passes; Bob's token or none at all makes
    // the sign-in fail.
    const attempt = auth.beginLogin()
    await store(now)
    const login = auth.googleLogin('g', undefined, attempt)
    if (failure) await expect(login).rejects.toThrow(failure)
    else await expect(login).resolves.toBe(ADA)
  })

  it('signs the user before out at the service, later if it must', async () => {
    // Starts out failing, so the first revocation stays open and has to be repeated later.
    const logout = vi.fn<() => FakeAnswer>(() => DOWN)
    const service = serve({ 'google/login': ok(BOB), '/user/logout': logout })
    await store(ADA)
    const auth = useAuthStore()
    await auth.googleLogin('g')
    // The new sign-in comes first and the revocation second, so a sign-in that fails does not cost
    // the user before their session.
    expect(service.paths().slice(0, 2)).toEqual(['/user/google/login', '/user/logout'])
    // The revocation carries Ada's token and not Bob's, since it is hers that has to become void.
    expect(service.header('Authorization', 1)).toBe(`Bearer ${ADA}`)
    expect([readCredentials().userId, auth.logoutRevocationUnconfirmed]).toEqual(['8', true])

    // A retry by hand passes the failure on and leaves the mark standing.
    await expect(auth.retryServerLogout()).rejects.toThrow('500')
    expect(auth.logoutRevocationUnconfirmed).toBe(true)
    logout.mockReturnValue(ok())
    // Coming back online repeats the revocation without anybody asking. The event gives no promise
    // to await, hence the wait for the mark to go.
    window.dispatchEvent(new Event('online'))
    await vi.waitFor(() => expect(auth.logoutRevocationUnconfirmed).toBe(false))
    expect(service.header('Authorization', service.calls.length - 1)).toBe(`Bearer ${ADA}`)
  })

  it('voids a given-up token by one call at a time, however often the page is looked at', async () => {
    const logout = vi.fn<() => FakeAnswer | Promise<FakeAnswer>>(() => DOWN)
    serve({ 'google/login': ok(BOB), '/user/logout': logout })
    await store(ADA)
    const auth = useAuthStore()
    await auth.logout('user_manual')
    // Forgets the call that the sign-out itself made but keeps the failing answer, so the token is
    // still waiting to be voided.
    logout.mockClear()
    // Three looks at the page and a sign-in all find the same token waiting, and the first attempt
    // is still under way when the others come. Together they may send one call.
    for (let look = 0; look < 3; look++) document.dispatchEvent(new Event('visibilitychange'))
    await auth.googleLogin('g')
    expect(logout).toHaveBeenCalledTimes(1)
  })

  it('revokes a token of the other region where it is known', async () => {
    const service = serve({ 'google/login': ok(BOB) })
    await store(tokenOf({ id: 8, region: 'cn' }), 'cn')
    const auth = useAuthStore()
    // A credential of another region does not count as signed in here, yet its token is still
    // revoked when Bob replaces it, at the address of its own region.
    expect(auth.isAuthenticated).toBe(false)
    await auth.googleLogin('g')
    expect(service.calls[1]).toMatchObject({
      url: '/user/logout',
      baseURL: 'https://api-cn.rovuze.example/api',
    })
    expect(service.header('X-Region', 1)).toBe('cn')
  })

  it('commits nothing for a WeChat account without a phone number', async () => {
    // The first answer holds a token beside `needBindPhone`, so a token alone must not be enough
    // to sign somebody in.
    serve({ 'wx/loginWithCode': ok({ needBindPhone: true, token: ADA }), 'wx/bindPhoneLogin': ok(ADA) })
    const auth = useAuthStore()
    expect(await auth.wxLoginWithCode('s', 'c')).toMatchObject({ needBindPhone: true })
    expect(auth.isAuthenticated).toBe(false)
    await auth.bindPhoneLoginWithVerifyCode('email', 'a@b.c', '0000', 's')
    // The method remembered is the one that verified the binding, `email`, and not WeChat.
    expect([auth.isAuthenticated, auth.lastLoginMethod]).toEqual([true, 'email'])
  })
})

describe('a sign-in at the device limit', () => {
  // The deadline is counted from when the tests are collected, so it lies at most a minute ahead
  // when they run.
  const held = { managementToken: 'm', managementExpiresAt: Date.now() + 60_000, activeCount: 3 }

  it('waits until devices were signed out', async () => {
    const service = serve({
      'google/login': refused(1010, 'too many', held),
      'login-management/complete': ok(ADA),
    })
    const auth = useAuthStore()
    await expect(auth.googleLogin('g')).rejects.toMatchObject({ businessCode: 1010 })
    // The refusal still reaches the caller, but what it carried is kept together with the region
    // and the method, so the sign-in can be finished later.
    expect(auth.loginManagement).toMatchObject({ ...held, region: 'global', method: 'google' })
    await auth.completeDeviceLogin()
    // Nobody is signed in yet, so the completion is authorised by the management token. Once it
    // has succeeded the held sign-in is cleared, and the method kept with it becomes the last one
    // used.
    expect(service.header('Authorization', 1)).toBe('Bearer m')
    expect([auth.loginManagement, auth.lastLoginMethod]).toEqual([null, 'google'])
  })

  // A deadline equal to the present moment already counts as over, which is why `Date.now()` is
  // enough for the first case.
  it.each([
    ['it has run out', { managementExpiresAt: Date.now() }],
    ['the region is another', { region: 'cn' }],
  ])('is over when %s', async (_name, change) => {
    serve({ 'google/login': refused(1010, '', held) })
    const auth = useAuthStore()
    await expect(auth.googleLogin('g')).rejects.toThrow()
    // Changes the held sign-in in place, after the service has handed it out. The check therefore
    // has to happen on completion and not only on arrival.
    Object.assign(auth.loginManagement ?? {}, change)
    await expect(auth.completeDeviceLogin()).rejects.toThrow('login_management_expired')
    expect(auth.loginManagement).toBeNull()
  })

  it('needs a token and a deadline', async () => {
    // Without `managementExpiresAt` nothing could tell when the hold ends, so the refusal is
    // passed on and nothing is kept.
    serve({ 'google/login': refused(1010, '', { managementToken: 'm' }) })
    const auth = useAuthStore()
    await expect(auth.googleLogin('g')).rejects.toMatchObject({ businessCode: 1010 })
    expect(auth.loginManagement).toBeNull()
  })
})

it('keeps the ticket of an Apple sign-in until it is spent, refused or too old', async () => {
  vi.stubGlobal('Capacitor', { isNativePlatform: () => true, getPlatform: () => 'android' })
  // Only the date is faked. Real timers go on, so requests and promises settle as usual.
  vi.useFakeTimers({ toFake: ['Date'] })
  const exchange = vi.fn<() => FakeAnswer>(() => DOWN)
  serve({ 'login-exchange': exchange })
  vi.mocked(startAndroidAppleBrowserLogin).mockResolvedValue({ ticket: 't', state: 's' })
  const auth = useAuthStore()

  // A 500 leaves open whether the ticket is still good, so it is kept. While it is pending the
  // sign-in can't be cancelled and no other one may start.
  await expect(auth.nativeAppleLogin()).rejects.toThrow('500')
  expect(auth.appleExchangePending).toMatchObject({ ticket: 't', state: 's' })
  expect(auth.cancelLogin()).toBe(false)
  await expect(auth.googleLogin('g')).rejects.toThrow('login_submission_pending')

  // A 401 is a clear refusal and uses the ticket up: the first retry reports it, the second finds
  // nothing left to send.
  exchange.mockReturnValue({ status: 401, body: {} })
  await expect(auth.retryAppleExchange()).rejects.toThrow('401')
  await expect(auth.retryAppleExchange()).rejects.toThrow('apple_exchange_unavailable')

  exchange.mockReturnValue(DOWN)
  await expect(auth.nativeAppleLogin()).rejects.toThrow('500')
  // Five minutes, 300_000 ms, are too many for the ticket. Once it has expired, cancelling works
  // again.
  vi.setSystemTime(Date.now() + 300_000)
  await expect(auth.retryAppleExchange()).rejects.toThrow('apple_exchange_expired')
  expect(auth.cancelLogin()).toBe(true)
  vi.useRealTimers()
  // This also removes the faked `navigator`, which the setup puts back before the next test.
  vi.unstubAllGlobals()
})

describe('signing out', () => {
  // A user who wants to leave is signed out here at once, with the revocation left open. A change
  // of region fails instead and keeps the token, so nothing is left unconfirmed.
  it.each([
    ['user_manual', null, true],
    ['region_switch', ADA, false],
  ] as const)('with %s, when the service can’t be reached', async (reason, kept, unconfirmed) => {
    serve({ '/user/logout': DOWN })
    await store(ADA)
    const auth = useAuthStore()
    const logout = auth.logout(reason)
    if (kept) await expect(logout).rejects.toThrow('500')
    else await logout
    expect(readCredentials()).toMatchObject({ token: kept, region: 'global' })
    expect(auth.logoutRevocationUnconfirmed).toBe(unconfirmed)
  })

  it.each(['user_manual', 'region_switch'] as const)(
    'with %s is complete when the service no longer takes the token',
    async (reason) => {
      // A 401 says that the token is void already, which is all a revocation could achieve. Both
      // reasons therefore end without an open revocation.
      serve({ '/user/logout': { status: 401, body: {} } })
      await store(ADA)
      const auth = useAuthStore()
      await auth.logout(reason)
      expect([readCredentials().token, auth.logoutRevocationUnconfirmed]).toEqual([null, false])
    },
  )

  it.each([
    ['leaves no token behind', () => Promise.resolve(), false],
    [
      'leaves its token to this tab for ends that are unsent',
      () => Promise.reject(new Error('no line')),
      true,
    ],
  ])('without a line %s', async (_what, sendEndsOf, isKept) => {
    serve({ '/user/logout': DOWN })
    await store(ADA)
    // `connectPort` hands back the function that undoes the connection, so the faked meeting does
    // not reach into later tests.
    onTestFinished(connectPort(meetingPort, { sendEndsOf }))
    await useAuthStore().logout('user_manual')
    // The results stand for `localStorage` and then `sessionStorage`. The token must never stay
    // where other tabs can read it, and stays in this tab only while unsent ends still need it.
    expect([localStorage, sessionStorage].map((one) => JSON.stringify(one).includes(ADA))).toEqual([
      false,
      isKept,
    ])
  })

  it('lets ends go out before the token is void, also from a page that is loaded anew for somebody else', async () => {
    const service = serve({})
    await store(ADA)
    // While the ends can't be sent the token has to stay good, as they go out in its name.
    const sendEndsOf = vi.fn<(owner: unknown) => Promise<void>>().mockRejectedValue(new Error('no line'))
    onTestFinished(connectPort(meetingPort, { sendEndsOf }))
    await useAuthStore().logout('user_manual')
    // Stands for a page load: what the store held in memory is gone, and only the storages carry
    // over.
    disposePinia(pinia)
    start()
    await store(BOB)
    const auth = useAuthStore()
    auth.finishSignOut()
    // Lets work already under way come to its turn. Without this pause the next check could pass
    // merely because nothing had happened yet.
    await new Promise((resolve) => setTimeout(resolve))
    expect(service.paths()).not.toContain('/user/logout')

    sendEndsOf.mockResolvedValue()
    window.dispatchEvent(new Event('online'))
    await vi.waitFor(() => expect(service.paths()).toContain('/user/logout'))
    // The ends are sent as Ada, though Bob is the one signed in by now. Her token is revoked after
    // that, leaves `sessionStorage`, and Bob's credential stays untouched.
    expect(sendEndsOf).toHaveBeenLastCalledWith(expect.objectContaining({ token: ADA }))
    expect(service.header('Authorization', service.paths().indexOf('/user/logout'))).toBe(`Bearer ${ADA}`)
    await vi.waitFor(() => expect(JSON.stringify(sessionStorage)).not.toContain(ADA))
    expect([readCredentials().token, auth.logoutRevocationUnconfirmed]).toEqual([BOB, false])
  })

  it('voids the token also when an end took the service too long, though the line stands', async () => {
    vi.useFakeTimers()
    onTestFinished(() => void vi.useRealTimers())
    const service = serve({})
    await store(ADA)
    // The first attempt to send the ends never settles, and the following ones succeed at once.
    const sendEndsOf = vi.fn<() => Promise<void>>(async () => {}).mockReturnValueOnce(new Promise(() => {}))
    onTestFinished(connectPort(meetingPort, { sendEndsOf }))
    const logout = useAuthStore().logout('user_manual')
    // The sign-out waits no longer than five seconds for the ends, then finishes without voiding
    // the token.
    await vi.advanceTimersByTimeAsync(5000)
    await logout
    expect(service.paths()).not.toContain('/user/logout')
    // No `online` event comes here, because the line was never lost. The second attempt has to
    // come from a timer, within ten more seconds.
    await vi.advanceTimersByTimeAsync(10_000)
    expect(service.paths()).toContain('/user/logout')
    expect(useAuthStore().logoutRevocationUnconfirmed).toBe(false)
  })

  it('leaves somebody alone who has signed in while the meetings were being ended', async () => {
    serve({})
    await store(ADA)
    // Bob signs in from inside `endMeeting`, halfway through Ada's sign-out. Clearing the
    // credential without looking again would throw him out.
    onTestFinished(connectPort(meetingPort, { endMeeting: async () => void (await store(BOB)) }))
    await useAuthStore().logout('user_manual')
    expect(readCredentials().token).toBe(BOB)
  })

  it('for another region ends no meeting while the service can’t be reached', async () => {
    serve({ '/user/info': DOWN, '/user/logout': DOWN })
    await store(ADA)
    const endMeeting = vi.fn<() => Promise<void>>(async () => {})
    // There is a meeting to end, but the service must be found reachable first, or the user would
    // lose the meeting for a change of region that then fails.
    onTestFinished(connectPort(meetingPort, { isInMeeting: () => true, endMeeting }))
    await expect(useAuthStore().logout('region_switch')).rejects.toThrow('500')
    expect(endMeeting).not.toHaveBeenCalled()
  })

  it('is told from a session that expires, also when both happen at once', async () => {
    const auth = useAuthStore()
    serve({})
    const owners: unknown[] = []
    // The steps build on each other, and both keys are noted after each one.
    for (const act of [
      () => store(ADA),
      () => auth.invalidateCredentials(readCredentials()),
      // A late refusal of a call without a token says nothing new.
      () => auth.invalidateCredentials(readCredentials()),
      () => store(ADA_REFRESHED),
      () => Promise.all([auth.invalidateCredentials(readCredentials()), auth.logout('user_manual')]),
      () => store(BOB),
    ]) {
      await act()
      owners.push([auth.identityKey, auth.ownerKey])
    }
    // The keys differ only after an expiry: `identityKey` is null while `ownerKey` still names
    // `global:7`. In the fifth row an expiry and a sign-out coincide, and the sign-out wins, so
    // both are null.
    expect(owners).toEqual([
      ['global:7', 'global:7'],
      [null, 'global:7'],
      [null, 'global:7'],
      ['global:7', 'global:7'],
      [null, null],
      ['global:8', 'global:8'],
    ])
  })

  it('tells when the credential of a deleted account has gone', async () => {
    // The resolvers are collected, so the test decides when the revocation is answered.
    const answers: ((answer: FakeAnswer) => void)[] = []
    const auth = useAuthStore()
    serve({
      '/user/info': ok({ id: 7 }),
      '/user/deleteWithVerifyCode': () => {
        // Another window hears at once that its token is refused, and that is no expired session.
        void auth.invalidateCredentials(readCredentials())
        return ok()
      },
      '/user/logout': () => new Promise((resolve) => answers.push(resolve)),
    })
    await store(ADA)
    await auth.deleteAccountWithVerifyCode('phone', '0000')
    const gone = vi.fn<(isSignedOut: boolean) => void>()
    const waiting = whenSignedOut().then(gone)
    await vi.waitFor(() => expect(answers).toHaveLength(1))
    // The deletion has returned, but while the revocation is unanswered the credential stays and
    // nobody is told that it has gone.
    expect([readCredentials().token, gone.mock.calls]).toEqual([ADA, []])
    // Even a failed revocation ends the wait, and the credential goes regardless.
    answers[0]?.(DOWN)
    await waiting
    expect([readCredentials().token, gone.mock.calls]).toEqual([null, [[true]]])
    expect(auth.ownerKey).toBeNull()
    // Asking after the fact gets the same answer without another sign-out.
    expect(await whenSignedOut()).toBe(true)
  })

  // These are the possible answers to `/user/info`. After a deletion whose own answer was lost, a
  // token still taken means the account exists, and a 401 that it is gone.
  const taken = () => ok({ id: 7 })
  const notTaken = () => ({ status: 401, body: {} })
  // Throws what axios throws for a lost connection: an error without a response, which says
  // nothing about whether the request arrived.
  const unanswered: Responder = (call) => {
    throw new AxiosError('Network Error', AxiosError.ERR_NETWORK, call)
  }
  const behindGateway = () => ({ status: 504, body: '<html>Gateway Timeout</html>' })
  // After the title each row gives how the deletion's answer is lost, the answers to `/user/info`
  // in turn, the time that passes meanwhile, and the token and owner left at the end. The first
  // `taken` is spent on the check made before the deletion is sent.
  it.each([
    ['has arrived', unanswered, [taken, notTaken], 0, null, null],
    [
      'has arrived, as is known once the line is back',
      unanswered,
      [taken, unanswered, notTaken],
      0,
      null,
      null,
    ],
    ['behind a gateway has arrived', behindGateway, [taken, behindGateway, notTaken], 0, null, null],
    ['behind a gateway has not arrived', behindGateway, [taken, taken], 0, ADA, 'global:7'],
    ['has not arrived', unanswered, [taken, taken], 0, ADA, 'global:7'],
    [
      'was sent hours ago, so that its session may have expired',
      unanswered,
      [taken, notTaken],
      3_600_000,
      ADA,
      'global:7',
    ],
  ])('a deletion whose answer is lost %s', async (_name, lose, users, lateMs, token, owner) => {
    const [start, auth, { toasts }] = [Date.now(), useAuthStore(), fakeInterface()]
    const now = vi.spyOn(Date, 'now').mockReturnValue(start)
    onTestFinished(() => now.mockRestore())
    serve({
      '/user/deleteWithVerifyCode': (call) => {
        // The clock jumps while the deletion is under way. After an hour, 3_600_000 ms, a 401 may
        // just as well come from an expired session, so it no longer proves the deletion and the
        // account is kept.
        now.mockReturnValue(start + lateMs)
        return lose(call)
      },
      '/user/info': (call) => {
        // Each check is followed by an `online` event, so one that went unanswered is made again
        // and takes the next answer in the list.
        setTimeout(() => window.dispatchEvent(new Event('online')))
        return users.shift()!(call)
      },
    })
    await store(ADA)
    const deletion = auth.deleteAccountWithVerifyCode('phone', '0000')
    // When the account is kept, the caller gets the original failure. Otherwise the deletion
    // succeeds, and the credential is compared only after it has gone.
    if (owner) await expect(deletion).rejects.toThrow(/Network Error|504/)
    else await deletion.then(() => whenSignedOut())
    expect([readCredentials().token, auth.ownerKey]).toEqual([token, owner])
    // Whoever asked tells, once the outcome is known.
    expect(toasts).toEqual([])
  })

  it.each([
    ['has expired', notTaken, null],
    ['may be good, which a lost line leaves open', unanswered, ADA],
  ])('no deletion is sent with a sign-in that %s', async (_name, info, token) => {
    const service = serve({ '/user/info': info })
    await store(ADA)
    const auth = useAuthStore()
    await expect(auth.deleteAccountWithVerifyCode('phone', '0000')).rejects.toThrow(/Network Error|401/)
    // The sign-in is checked first, and anything but a clear yes stops the deletion before it is
    // sent. Only the 401 also ends the session, and even then `ownerKey` remains.
    expect(service.paths()).toEqual(['/user/info'])
    expect([readCredentials().token, auth.ownerKey]).toEqual([token, 'global:7'])
  })
})

describe('the user record', () => {
  it.each([
    ['of the signed-in account comes back', 7, 'Ada'],
    ['of anybody else does not', 8, undefined],
  ])('%s at the next start', async (_name, id, nickname) => {
    await store(ADA)
    const kept = { user: { id, nickname: 'Ada' }, lastLoginMethod: 'apple', loginType: 'email', junk: 1 }
    // Has to be written before `useAuthStore()` runs, because the record is restored when the
    // store is created. The last method returns in both cases, the user only when the ids match.
    localStorage.setItem('auth', JSON.stringify(kept))
    const auth = useAuthStore()
    expect(auth.user?.nickname).toBe(nickname)
    // The token knows better than the record how its user signed in.
    expect([auth.lastLoginMethod, auth.loginType]).toEqual(['apple', 'google'])
  })

  it('is never that of another account', async () => {
    await store(ADA)
    const auth = useAuthStore()
    serve({ '/user/info': ok({ id: 8, nickname: 'Bob' }) })
    await expect(auth.getUserInfo()).rejects.toThrow('identity_changed')
    expect(auth.user).toBeNull()

    serve({
      '/user/info': async () => {
        // The account changes while the request is under way. The answer fits Ada, who asked, but
        // she is no longer signed in, so it must not be kept.
        await store(BOB)
        return ok({ id: 7, nickname: 'Ada' })
      },
    })
    await expect(auth.getUserInfo()).rejects.toThrow('session_identity_changed')
    expect(auth.user).toBeNull()
  })

  it('keeps a new nickname and newer answers from slower ones', async () => {
    await store(ADA)
    const auth = useAuthStore()
    const answers: ((answer: FakeAnswer) => void)[] = []
    serve({
      '/user/info': () => new Promise((resolve) => answers.push(resolve)),
      '/user/nickname': ok('Countess'),
    })
    const first = auth.getUserInfo()
    // The request goes out a little after the call. Waiting for each one fixes its place in
    // `answers`, so the slow one is number 1 and the quick one number 2.
    await vi.waitFor(() => expect(answers).toHaveLength(1))
    answers[0]?.(ok({ id: 7, nickname: 'Ada', email: 'ada@b.c' }))
    await first
    expect(auth.user).toMatchObject({ nickname: 'Ada', username: 'ada@b.c', token: '' })

    const slow = auth.getUserInfo()
    await vi.waitFor(() => expect(answers).toHaveLength(2))
    const quick = auth.getUserInfo()
    await vi.waitFor(() => expect(answers).toHaveLength(3))
    await auth.updateNickname('Countess')
    // This answer was asked for before the nickname changed, so its phone number is taken but its
    // old name is not. The slow answer, overtaken by a newer one, changes nothing at all.
    answers[2]?.(ok({ id: 7, nickname: 'Ada', phone: 'new' }))
    await quick
    answers[1]?.(ok({ id: 7, nickname: 'Ada', phone: 'old' }))
    await slow
    expect(auth.user).toMatchObject({ nickname: 'Countess', phone: 'new' })
  })
})

it.each([
  ['comes back with its user', ADA, 31],
  ['goes with its user', null, null],
])('the workspace of the last run %s', async (_name, token, expected) => {
  await store(token)
  const kept = { currentContextType: 'enterprise', currentEnterpriseAccountId: 31, contexts: [] }
  localStorage.setItem('accountContext', JSON.stringify(kept))
  const context = useAccountContextStore()
  // The workspace is restored as it was kept, whoever is signed in. Only the creation of the auth
  // store, next, clears it when there is no user.
  expect(context.currentEnterpriseAccountId).toBe(31)
  useAuthStore()
  expect(context.currentEnterpriseAccountId).toBe(expected)
})

it('manages devices as the signed-in user, or with the token of a held sign-in', async () => {
  await store(ADA)
  const service = fakeService(ok({ sessions: [], activeCount: 0, maxDevices: 3 }))
  const credential = readCredentials()
  await deviceSessionApi.list({ credential }, 'next')
  // The slash in the session id is encoded as `%2F`, or it would split the path. A management
  // token also leads to a different path than a credential does.
  await deviceSessionApi.revoke({ managementToken: 'm' }, 'a/b')
  await deviceSessionApi.updateLimit(credential, 3)
  expect(service.calls.map(({ method, url, params }) => [method, url, params])).toEqual([
    ['get', '/user/sessions', { cursor: 'next' }],
    ['delete', '/user/login-management/sessions/a%2Fb', undefined],
    ['patch', '/user/session-settings', undefined],
  ])
  expect([0, 1, 2].map((call) => service.header('Authorization', call))).toEqual([
    `Bearer ${ADA}`,
    'Bearer m',
    `Bearer ${ADA}`,
  ])
})

it('opens the profile for the signed-in user and the sign-in dialog for a guest', async () => {
  const ui = useUiStore()
  expect(ui.openUserProfileModal()).toBe(false)
  // The result says whether the profile was opened; a guest gets `false` and the sign-in dialog in
  // its place.
  expect([ui.showLoginModal, ui.showUserProfileModal]).toEqual([true, false])
  await store(ADA)
  expect(ui.openUserProfileModal()).toBe(true)
  expect(ui.showUserProfileModal).toBe(true)
})

it('opens the speech-share guide by itself once for each account', async () => {
  const ui = useUiStore()
  // Dismisses the guide after each try, so a later `false` can't come from a guide that is still
  // open.
  const opens = () => {
    const opened = ui.openSpeechShareFeatureGuideAutomatically()
    ui.dismissSpeechShareFeatureGuide()
    return opened
  }
  expect(opens()).toBe(false)
  await store(ADA)
  expect([opens(), opens()]).toEqual([true, false])
  await store(BOB)
  expect(opens()).toBe(true)
  // Ada returns with another token and after Bob, and still counts as having seen the guide. It is
  // remembered for each account, not for the token or the last user.
  await store(ADA_REFRESHED)
  expect(opens()).toBe(false)
})

/*
 * Drives an HttpClient against a scripted service and checks what it sends and what callers,
 * toasts, loading masks and the stored credential get to see. The fake service takes its answers
 * in order, and an answer may be a function, which lets a test change the user or the workspace
 * while a call is under way. Each test starts with empty storage, a new client and Ada signed in.
 * The groups follow a call's course: headers, answers, refreshed tokens, a change of user, refused
 * tokens and failures on the way.
 */
import { inspect } from 'node:util'
import { AxiosError, type InternalAxiosRequestConfig } from 'axios'
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { commitAuthCredentials, runAuthCommit } from '../credentials/commit'
import { type AuthCredentials, readCredentials } from '../credentials/record'
import { versionPort } from '../platform/ports'
import { connectPort } from '../port'
import { HttpClient } from './client'
import { BusinessError, outcomeOf } from './errors'
import type { RequestOptions } from './types'
import { fakeInterface, fakeService, ok, refused, tokenOf } from './testing/fakeService'
import { accountContextPort, expiredLoginPort, onboardingPort } from './ports'

/**
 * Ada's two tokens share user and session and differ only in n, so one can stand as a refresh of
 * the other. Bob differs in both user and session.
 */
const ADA = tokenOf({ id: 7, region: 'global', sid: 's1' })
const ADA_LATER = tokenOf({ id: 7, region: 'global', sid: 's1', n: 2 })
const BOB = tokenOf({ id: 8, region: 'global', sid: 's9' })

/**
 * Goes through a commit section as the client's own changes do; a null token signs out. The region
 * is stored beside the token and can differ from the one the token names.
 */
const signIn = (token: string | null, region = 'global'): Promise<AuthCredentials> =>
  runAuthCommit((context) => commitAuthCredentials(token, context, region))

let client: HttpClient
let ui: ReturnType<typeof fakeInterface>

beforeEach(async () => {
  localStorage.clear()
  // The stub fixes the language that the header test expects, and its lock runs the work at once
  // instead of queueing it.
  vi.stubGlobal('navigator', {
    userAgent: '',
    language: 'en-US',
    languages: ['en-US'],
    locks: { request: (_name: string, _options: unknown, work: () => unknown) => work() },
  })
  connectPort(accountContextPort, { currentEnterpriseAccountId: () => null })
  client = new HttpClient()
  ui = fakeInterface()
  // Comes last, as signing in needs the cleared storage and the stubbed locks.
  await signIn(ADA)
})

describe('headers', () => {
  it('signs a call and names its region, client and device', async () => {
    const service = fakeService(ok({ id: 7 }))
    expect(await client.get('/user/info')).toEqual({ id: 7 })
    expect(service.calls[0]?.baseURL).toBe('https://api.rovuze.example/api')
    expect(service.calls[0]?.headers.toJSON()).toMatchObject({
      Authorization: `Bearer ${ADA}`,
      'X-Region': 'global',
      'X-Web-Version': '3.0.0',
      'X-Web-Version-Code': '300000',
      'X-Build-Version': '26121200',
      'X-Device-Type': 'web_instance',
      'X-Client-Capabilities': 'device-limit',
      'Accept-Language': 'en-US',
    })
    expect(service.header('X-Platform')).toBeUndefined()
  })

  it('tells the time zone of the place where the computer is by now', async () => {
    let timeZone = 'Europe/Berlin'
    // The stub reads the variable anew on each request, so a zone remembered from the first call
    // would show up as a second Europe/Berlin.
    vi.stubGlobal('Temporal', { Now: { timeZoneId: () => timeZone } })
    // This takes away the navigator stub as well, which the next beforeEach sets again.
    onTestFinished(() => void vi.unstubAllGlobals())
    const service = fakeService()
    await client.get('/x')
    timeZone = 'Asia/Tokyo'
    await client.get('/x')
    expect(service.calls.map(({ headers }) => headers.get('X-TimeZone'))).toEqual([
      'Europe/Berlin',
      'Asia/Tokyo',
    ])
  })

  it('tells the shell version once it is known, a code of 0 included', async () => {
    const unknown = versionPort.running()
    // A code of 0 is falsy, so a plain truthiness test in the client would lose the header.
    connectPort(versionPort, { running: () => ({ ...unknown, platform: 'mac', appVersionCode: 0 }) })
    const service = fakeService()
    await client.get('/x')
    // Puts the unknown version back for the tests that follow.
    connectPort(versionPort, { running: () => unknown })
    expect(service.calls[0]?.headers.toJSON()).toMatchObject({
      'X-Platform': 'mac',
      'X-Distribution-Channel': 'official',
      'X-Platform-Version-Code': '0',
    })
  })

  // Null and a missing snapshot differ: null asks for the personal workspace and sends no header,
  // while leaving it out falls back to the current one, 31. An independent call has no such
  // fallback but may name one itself, as text or as a number.
  it.each<[string, RequestOptions, string | undefined]>([
    ['the current workspace', {}, '31'],
    ['the personal one', { accountContextSnapshot: null }, undefined],
    ['a given one', { accountContextSnapshot: '52' }, '52'],
    ['none for a call of its own', { authMode: 'independent' }, undefined],
    ['the one that a call of its own names', { authMode: 'independent', accountContextSnapshot: 52 }, '52'],
  ])('acts in %s', async (_name, options, expected) => {
    connectPort(accountContextPort, { currentEnterpriseAccountId: () => 31 })
    const service = fakeService()
    await client.get('/x', options)
    expect(service.header('X-Account-Context')).toBe(expected)
  })

  it('shows the stored token to nobody else', async () => {
    const service = fakeService()
    // An independent call keeps the Authorization it brings, while a header named token is
    // dropped.
    await client.post('/user/logout', undefined, {
      authMode: 'independent',
      headers: { Authorization: 'Bearer other', token: 'old' },
    })
    expect(service.header('Authorization')).toBe('Bearer other')
    expect(service.header('token')).toBeUndefined()

    // The stored region no longer matches the one the call goes to, so the second call leaves
    // unsigned.
    await signIn(ADA, 'cn')
    await client.get('/x')
    expect(service.header('Authorization', 1)).toBeUndefined()

    await signIn(ADA)
    // This host merely begins with the service's own name, so comparing prefixes would let it
    // through. Both calls must fail before sending, which is why the count stays at 2.
    await expect(client.get('/x', { baseURL: 'https://api.rovuze.example.evil.test' })).rejects.toThrow()
    await expect(client.get('https://evil.test/x')).rejects.toThrow()
    expect(service.calls).toHaveLength(2)
  })

  it('carries the experiment on sign-in calls only', async () => {
    const recordExperiment = vi.fn<(event: string) => void>()
    connectPort(onboardingPort, { experimentCredential: () => Promise.resolve('e1'), recordExperiment })
    const service = fakeService()
    await client.post('/user/google/login', {}, { authMode: 'independent' })
    await client.post('/user/apple/login-exchange', {}, { authMode: 'independent' })
    // Only the first path counts as a sign-in start. The exchange that comes after it has neither
    // header nor event, or one sign-up would be counted twice.
    expect([service.header('X-Onboarding-Experiment'), service.header('X-Onboarding-Experiment', 1)]).toEqual(
      ['e1', undefined],
    )
    expect(recordExperiment).toHaveBeenCalledExactlyOnceWith('signup_started')
  })

  it('leaves the header of a form to the platform', async () => {
    const service = fakeService()
    const form = new FormData()
    form.set('audio', new Blob(['x']), 'sample.wav')
    await client.post('/voice-clone/create', form)
    expect(service.calls[0]?.data).toBeInstanceOf(FormData)
    // A multipart header needs the boundary that the platform picks while encoding, so a JSON
    // default must not remain on a form.
    expect(service.header('Content-Type')).not.toContain('json')
  })
})

describe('answers', () => {
  // Three calls meet the same refusal, but only the first may show a toast: the second turns
  // errors off and the third is auxiliary.
  it('turns a refusal into an error with the service’s words', async () => {
    fakeService(refused(1010, 'Too many devices', { managementToken: 'm' }))
    const failure = {
      message: 'Too many devices',
      businessCode: 1010,
      responseData: { managementToken: 'm' },
    }
    await expect(client.get('/x')).rejects.toMatchObject(failure)
    await expect(client.get('/x', { showError: false })).rejects.toBeInstanceOf(BusinessError)
    expect(ui.toasts).toEqual(['Too many devices'])

    const error = await client.get('/x', { auxiliaryRequest: true }).catch((reason: unknown) => reason)
    expect(error).toMatchObject({ message: 'personalization_request_failed', businessCode: 1010 })
    // The management token in the data must not reach the caller of an auxiliary call.
    expect(error).toHaveProperty('responseData', undefined)
    expect(ui.toasts).toHaveLength(1)
  })

  // The last two look like envelopes but have the wrong types: success is the text "true" and the
  // code is the text "7". Neither may be taken at its word.
  it.each([null, undefined, '', '<html>', 0, [], { success: 'true', data: 1 }, { code: '7' }])(
    'takes %j for a failure, as it is no envelope',
    async (body) => {
      fakeService({ body })
      await expect(client.get('/x')).rejects.toThrow('Operation failed')
    },
  )

  it('hands a file over whole', async () => {
    fakeService({
      body: new Blob(['%PDF']),
      headers: { 'content-disposition': 'a.pdf', 'x-new-token': ADA_LATER },
    })
    const response = await client.get<{ data: Blob; headers: object }>('/x', { responseType: 'blob' })
    expect(await response.data.text()).toBe('%PDF')
    expect(response.headers).toMatchObject({ 'content-disposition': 'a.pdf' })
    // The refreshed token came in this response's headers. It must be gone from the object handed
    // over, nested parts included, and yet be stored, as the next line checks.
    expect(inspect(response, { depth: 9 })).not.toContain(ADA_LATER)
    expect(readCredentials().token).toBe(ADA_LATER)
  })

  it('leaves two codes to the workspace store, except for calls of their own', async () => {
    // The third answer repeats code 5010 for an independent call, which has to end in a plain
    // toast instead of a second workspace notice.
    fakeService(refused(5010), refused(5013, 'No'), refused(5010, 'Gone'))
    await expect(client.get('/x')).rejects.toThrow(
      'Enterprise account not found, switched to personal account',
    )
    await expect(client.get('/x')).rejects.toThrow('No')
    expect(ui.workspace.notFound).toHaveBeenCalledOnce()
    expect(ui.workspace.noPermission).toHaveBeenCalledExactlyOnceWith('No')
    // The workspace store tells the user itself, so a toast here would say it twice.
    expect(ui.toasts).toEqual([])
    await expect(client.get('/x', { authMode: 'independent' })).rejects.toThrow('Gone')
    expect(ui.workspace.notFound).toHaveBeenCalledOnce()
    expect(ui.toasts).toEqual(['Gone'])
  })

  it('does not let a late refusal of one workspace push the user out of the next', async () => {
    // The first call starts and ends in workspace 31. During the second the current one becomes
    // 52, so its refusal concerns a workspace already left and only the first may be reported.
    const current = vi.fn<() => number>(() => 31)
    connectPort(accountContextPort, { currentEnterpriseAccountId: current })
    const gone = refused(5010, 'Gone')
    fakeService(gone, () => {
      current.mockReturnValue(52)
      return gone
    })
    await expect(client.get('/x')).rejects.toThrow('Gone')
    await expect(client.get('/x')).rejects.toThrow('Gone')
    expect(ui.workspace.notFound).toHaveBeenCalledOnce()
  })
})

describe('a refreshed token', () => {
  const refresh = { ...ok(1), headers: { 'x-new-token': ADA_LATER } }

  it('replaces the one the call was made with', async () => {
    fakeService(refresh)
    // Auxiliary and independent calls leave the stored token alone, although both answers carry a
    // new one. With renewsSignIn the auxiliary call may store it.
    await client.get('/x', { auxiliaryRequest: true })
    await client.get('/x', { authMode: 'independent' })
    expect(readCredentials().token).toBe(ADA)
    await client.get('/x', { auxiliaryRequest: true, renewsSignIn: true })
    expect(readCredentials()).toEqual({ version: 1, token: ADA_LATER, userId: '7', region: 'global' })
  })

  // In each row the credential changes while the call is out, so the refresh belongs to a sign-in
  // that has ended. The second row shows that the same user id is not enough; the session has to
  // match too.
  it.each([
    ['another user', BOB],
    ['a new session of the same user', tokenOf({ id: 7, region: 'global', sid: 's2' })],
    ['nobody', null],
  ])('does not replace the credential of %s', async (_name, meanwhile) => {
    fakeService(async () => {
      await signIn(meanwhile)
      return refresh
    })
    // The call itself may reject because its user is gone; only the stored token matters here.
    await client.get('/x').catch(() => undefined)
    expect(readCredentials().token).toBe(meanwhile)
  })
})

// The section's context is handed to the call, so that it can work inside the open section instead
// of waiting for one that is itself waiting for the call. The first answer stores a new token and
// the second, a 401, clears it.
it('changes the credential from inside a commit section that waits for the call', async () => {
  fakeService({ ...ok(), headers: { 'x-new-token': ADA_LATER } }, { status: 401 })
  await runAuthCommit(async (authCommitContext) => {
    await client.get('/x', { authCommitContext })
    expect(readCredentials().token).toBe(ADA_LATER)
    await client.get('/x', { authCommitContext }).catch(() => undefined)
    expect(readCredentials().token).toBeNull()
  })
})

describe('a change of the signed-in user', () => {
  it('keeps a prepared call from being sent', async () => {
    const service = fakeService()
    connectPort(accountContextPort, {
      // The account lookup runs while headers are being gathered, which makes it a handy place to
      // change the storage between preparation and sending.
      currentEnterpriseAccountId: () => {
        // Another window signs out while this one still gathers headers.
        localStorage.removeItem('rovuze_auth_credentials_v1')
        return null
      },
    })
    await expect(client.get('/x', { showLoading: true })).rejects.toThrow('session_identity_changed')
    // Nothing was sent, so no mask may open either; one opened too early would flicker for a call
    // that never left.
    expect([service.calls.length, ui.toasts.length, ui.masks.opened]).toEqual([0, 0, 0])
  })

  // A successful answer is replaced by the identity error, so Ada's data never reaches the caller.
  // A failure keeps its own message but shows no toast to Bob. The mask closes in both cases.
  it.each([
    ['an answer', ok('of Ada'), 'session_identity_changed'],
    ['a failure', { status: 500 }, 'status 500'],
  ])('keeps %s from the next user', async (_name, answer, message) => {
    fakeService(async () => {
      await signIn(BOB)
      return answer
    })
    await expect(client.get('/x', { showLoading: true })).rejects.toThrow(message)
    expect(ui.toasts).toEqual([])
    expect(ui.masks).toEqual({ opened: 1, closed: 1 })
  })
})

describe('a refused token', () => {
  const unauthorised = { status: 401, body: { success: false, code: 401, msg: 'no', data: null } }

  it('is tried again once with the token that has replaced it', async () => {
    // The first lookup gives 31 and another would give 52. The retry must repeat 31, or a call
    // meant for one workspace would be carried out in the other.
    const workspaces = [31, 52]
    connectPort(accountContextPort, { currentEnterpriseAccountId: () => workspaces.shift() ?? null })
    const refreshMeanwhile = async () => {
      await signIn(ADA_LATER)
      return unauthorised
    }
    const service = fakeService(refreshMeanwhile, ok('done'))
    expect(await client.post('/x', { a: 1 })).toBe('done')
    // Body and workspace stay the same on the retry; only the token changes.
    expect(service.calls.map(({ data }) => data as string)).toEqual(['{"a":1}', '{"a":1}'])
    expect(service.header('Authorization', 1)).toBe(`Bearer ${ADA_LATER}`)
    expect(service.header('X-Account-Context', 1)).toBe('31')

    await signIn(ADA)
    // Here the replacement token is refused as well. There is no third attempt: the credential is
    // cleared, its region is kept and the user is told once.
    const refusing = fakeService(refreshMeanwhile, unauthorised)
    await expect(client.get('/x')).rejects.toMatchObject({ businessCode: 401 })
    expect(refusing.calls).toHaveLength(2)
    expect(readCredentials()).toMatchObject({ token: null, region: 'global' })
    expect(ui.toasts).toEqual(['Login expired, please login again'])
  })

  it('is cleared only while it is the stored one', async () => {
    // Bob signs in while Ada's call is out, so the 401 is about a token no longer stored. A
    // different user's token is no reason to try again either.
    fakeService(async () => {
      await signIn(BOB)
      return unauthorised
    })
    await expect(client.get('/x')).rejects.toThrow('status 401')
    expect(readCredentials().token).toBe(BOB)
    fakeService(unauthorised)
    // A 401 to an independent or auxiliary call says nothing binding about the stored sign-in, so
    // Bob stays signed in and sees no toast.
    await client.get('/x', { authMode: 'independent' }).catch(() => undefined)
    await client.get('/x', { auxiliaryRequest: true }).catch(() => undefined)
    expect(readCredentials().token).toBe(BOB)
    expect(ui.toasts).toEqual([])
  })

  it('is cleared without a notice when a task that ends with it gives one', async () => {
    // The answer depends on the token still being stored, so the client has to ask before it
    // clears the credential; asked afterwards, the port would say no and a toast would appear.
    onTestFinished(connectPort(expiredLoginPort, { isToldByTask: () => readCredentials().token !== null }))
    await signIn(ADA)
    fakeService(unauthorised)
    await client.get('/x').catch(() => undefined)
    expect([readCredentials().token, ui.toasts]).toEqual([null, []])
  })

  it('says nothing of an expired login when another window is signing out', async () => {
    const service = fakeService(unauthorised)
    let call: Promise<unknown> | undefined
    // The order matters: the section is open first, the call then goes out and is refused, and
    // only after that is the token cleared. When the refusal gets its turn there is no login left
    // to expire.
    await runAuthCommit(async (section) => {
      call = client.get('/x').catch(() => undefined)
      await vi.waitFor(() => expect(service.calls).toHaveLength(1))
      // Until the refusal waits for its turn.
      await new Promise((resolve) => setTimeout(resolve))
      commitAuthCredentials(null, section)
    })
    // Awaited outside the section, because the call can't finish handling its refusal while the
    // section is held.
    await call
    expect(ui.toasts).toEqual([])
  })

  // The call goes out unsigned, as the stored region differs, yet its 401 still ends the login.
  // The region stays for the next sign-in.
  it('of another region is cleared too', async () => {
    await signIn(ADA, 'cn')
    fakeService(unauthorised)
    await client.get('/x').catch(() => undefined)
    expect(readCredentials()).toMatchObject({ token: null, region: 'cn' })
    expect(ui.toasts).toHaveLength(1)
  })
})

describe('failures on the way', () => {
  // Throws as the transport would, with the call's configuration attached, so the client handles
  // it like a genuine network failure.
  const broken = (code: string, message: string) => (config: InternalAxiosRequestConfig) => {
    throw new AxiosError(message, code, config, {})
  }

  // The service's words are shown for a 503 but not for a 500, and a body that is no envelope
  // falls back to the general text.
  it.each([
    ['Network error, please check your network status', broken('ERR_NETWORK', 'Network Error')],
    [
      'Network error, please check your network connection',
      broken('ECONNABORTED', 'timeout of 9ms exceeded'),
    ],
    ['No permission to access this resource', { status: 403 }],
    ['Requested resource not found', { status: 404 }],
    ['Server error', { status: 500, body: { msg: 'not shown' } }],
    ['Busy', { status: 503, body: { msg: 'Busy' } }],
    ['Request failed', { status: 502, body: '<html>' }],
  ])('are told as "%s"', async (toast, answer) => {
    fakeService(answer)
    await expect(client.get('/x', { showLoading: true })).rejects.toBeInstanceOf(AxiosError)
    // None of these three may add a toast: one is independent, one auxiliary and one has errors
    // turned off. Just the first call asked for a mask, hence one opened and one closed.
    await client.get('/x', { authMode: 'independent' }).catch(() => undefined)
    await client.get('/x', { auxiliaryRequest: true }).catch(() => undefined)
    await client.get('/x', { showError: false }).catch(() => undefined)
    expect(ui.toasts).toEqual([toast])
    expect(ui.masks).toEqual({ opened: 1, closed: 1 })
  })

  // Refused means the service decided, later means a repeat may succeed, and unknown means nobody
  // can tell whether it acted, as after a timeout or an unreadable answer. A 429 counts as later
  // both as a status and as a business code, and the status 429 outweighs code 7 in its body.
  it.each([
    ['refused', refused(2101)],
    ['refused', refused(5013)],
    ['refused', { status: 400, body: '<html>' }],
    ['later', { status: 429, body: { code: 7 } }],
    ['later', refused(429)],
    ['later', { status: 503 }],
    ['unknown', broken('ECONNABORTED', 'timeout')],
    ['unknown', { body: '<html>' }],
  ])('count as %s, so that nothing is given up or done twice', async (outcome, answer) => {
    fakeService(answer)
    expect(outcomeOf(await client.get('/x').catch((error: unknown) => error))).toBe(outcome)
  })

  it('leaves a lost organisation to the workspace store', async () => {
    // The words are in message here, not in msg as in other answers, and must still reach the
    // store. Its notice takes the place of the usual toast for a 403.
    fakeService({ status: 403, body: { code: 5010, message: 'Gone' } })
    await expect(client.get('/x')).rejects.toMatchObject({ businessCode: 5010 })
    expect(ui.workspace.notFound).toHaveBeenCalledExactlyOnceWith('Gone')
    expect(ui.toasts).toEqual([])
  })

  it('are not reported to a caller that cancelled', async () => {
    const abort = new AbortController()
    // The service answers well, but the caller has cancelled by then, so the call must reject all
    // the same and without a toast.
    fakeService(() => {
      abort.abort()
      return ok()
    })
    await expect(client.get('/x', { signal: abort.signal })).rejects.toMatchObject({ name: 'CanceledError' })
    expect(ui.toasts).toEqual([])
  })

  it('reject with errors that can be logged', async () => {
    // One failure has a response, with a new token in its headers, and the other has none; both
    // carry the request's configuration.
    fakeService(
      { status: 500, headers: { 'x-new-token': ADA_LATER } },
      broken('ERR_NETWORK', 'Network Error'),
    )
    for (let call = 0; call < 2; call += 1) {
      const error = await client.post('/user/bind', { code: '493817' }).catch((reason: unknown) => reason)
      // Prints nested objects too, since an Axios error holds the request's headers and body
      // inside its configuration. The address must stay readable, while neither token nor the
      // posted code may appear.
      const logged = inspect(error, { depth: 9 })
      expect(logged).toContain('/user/bind')
      expect(logged).not.toMatch(new RegExp(`${ADA}|${ADA_LATER}|493817`))
    }
  })
})

/*
 * Runs the local service behind a real HTTP server and checks what an account goes through:
 * signing in, device limits, organisations, deletion, record titles and the onboarding experiment.
 * The tests act through a client, mostly with a token from signIn, and reach into the service's
 * world for settings or for state they do not set over HTTP. One server serves the whole run and
 * its world is reset before each test, so fixed ids and default settings can be expected. Inside a
 * test the order of calls matters, since later answers depend on earlier ones.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { startService, type LocalService } from '../server'
import { readToken } from '../tokens'
import type { Fields } from '../http'
import { clientOf, type Envelope } from '../testing'
import { createOrganisation } from '../workspaces'
import { cloneOf } from './voiceClone'

let service: LocalService
let client: ReturnType<typeof clientOf>
beforeAll(async () => {
  service = await startService()
  client = clientOf(service)
})
afterAll(() => service.close())
beforeEach(() => service.world.reset())

/**
 * Reads the account from the token itself, not from the answer's other fields. A token without
 * readable claims gives three undefined values, so the comparison fails with a clear difference.
 */
const accountOf = ({ data }: Envelope) => {
  const claims = readToken(data.token as string)
  return [claims?.target, claims?.loginType, claims?.region]
}

describe('ways in', () => {
  it('takes codes and the proofs of Google and Apple', async () => {
    // Each row holds a path, its body, and the account and login type expected in the token. The
    // Google address is sent with a capital and expected in lower case; `bo` has no domain and is
    // expected with one added.
    const ways: [path: string, body: Record<string, string>, account: string, type: string][] = [
      [
        'loginWithVerifyCodeAndInvite',
        { type: 'phone', target: '+4915112345', code: '000000' },
        '+4915112345',
        'phone',
      ],
      ['google/login', { credential: 'Ada@example.com' }, 'ada@example.com', 'google'],
      ['apple/login', { identityToken: 'bo' }, 'bo@apple.example', 'apple'],
    ]
    for (const [path, body, account, type] of ways) {
      const { envelope } = await client.call('POST', `/api/user/${path}`, {
        body,
        headers: { 'x-region': 'cn' },
      })
      // The region has to come from the x-region header; the tests that send none expect `global`.
      expect(accountOf(envelope)).toEqual([account, type, 'cn'])
    }
    const wrong = { type: 'email', target: 'ada@example.com', code: '123456' }
    const { envelope } = await client.call('POST', '/api/user/loginWithVerifyCodeAndInvite', { body: wrong })
    // The refusal is read from the envelope, by its success flag and code; the HTTP status is not
    // part of this check.
    expect([envelope.success, envelope.code]).toEqual([false, 1002])
  })

  it('leads the Apple form back into the app with a ticket that is good for one exchange', async () => {
    const form = new URLSearchParams({ state: 'v1.abc', code: 'ada@example.com' })
    // Sent with plain fetch and manual redirects, so that the 302 and its location can be read
    // instead of being followed.
    const posted = await fetch(`${service.url}/api/user/apple/callback`, {
      method: 'POST',
      body: form,
      redirect: 'manual',
    })
    const link = new URL(posted.headers.get('location')!)
    expect([posted.status, link.host, link.searchParams.get('success')]).toEqual([302, 'auth', 'true'])
    // Both exchanges use the same ticket and differ in the state, which must be the one that the
    // form was posted with.
    const exchange = (state: string) =>
      client.call('POST', '/api/user/apple/login-exchange', {
        body: { ticket: link.searchParams.get('ticket'), state },
      })
    // The wrong state comes first on purpose: the success after it shows that a refused attempt
    // does not use up the ticket, and the last call shows that a successful one does.
    expect((await exchange('v1.other')).response.status).toBe(401)
    expect(accountOf((await exchange('v1.abc')).envelope)[0]).toBe('ada@example.com')
    expect((await exchange('v1.abc')).response.status).toBe(401)
  })

  it('asks a new WeChat account for an address, and knows it from then on', async () => {
    const wechat = () =>
      client.call('POST', '/api/user/wx/loginWithCode', { body: { state: 's', code: 'wx-ada' } })
    // An exact comparison, so the answer may not carry a token as well before an address is bound.
    expect((await wechat()).envelope.data).toEqual({ needBindPhone: true })
    const body = { type: 'email', target: 'ada@example.com', code: '000000', state: 's' }
    await client.call('POST', '/api/user/wx/bindPhoneLogin', { body })
    // The same code now signs in at once. The account is the bound address, but the login type
    // stays `wechat`.
    expect(accountOf((await wechat()).envelope)).toEqual(['ada@example.com', 'wechat', 'global'])
  })
})

describe('devices', () => {
  it('holds a sign-in at the limit until another device has left', async () => {
    service.world.settings.maxDevices = 2
    // The elements are awaited one after the other, so the two devices sign in in this order. The
    // first token alone is kept, because that device is signed out later.
    const [first] = [
      await client.signIn(),
      await client.signIn('ada@example.com', { 'x-device-id': 'phone' }),
    ]
    // The same device again takes nobody's place.
    expect(await client.signIn('ada@example.com', { 'x-device-id': 'phone' })).toBeTruthy()
    const body = { credential: 'ada@example.com' }
    const held = (await client.call('POST', '/api/user/google/login', { body })).envelope
    // The Google sign-in counts as a third device against a limit of two. It is refused, but its
    // data carries what is needed to make room.
    expect(held).toMatchObject({ success: false, code: 1010, data: { activeCount: 2, maxDevices: 2 } })
    expect(held.data.managementExpiresAt).toBeGreaterThan(Date.now())

    // This token stands for the held sign-in, not for a session; it lists and ends sessions, and
    // then completes the sign-in.
    const token = held.data.managementToken as string
    const complete = () => client.call('POST', '/api/user/login-management/complete', { token })
    const page = await client.call('GET', '/api/user/login-management/sessions', { token })
    const sessions = page.envelope.data.sessions as { sessionId: string; canRevoke: boolean }[]
    // Neither device is the one signing in, so both may be chosen to leave.
    expect(sessions.map(({ canRevoke }) => canRevoke)).toEqual([true, true])
    const { sid } = readToken(first)!
    await client.call('DELETE', `/api/user/login-management/sessions/${sid}`, { token })
    // Completing gives the sign-in that was held, with `google` as its type, so the user need not
    // prove the account again.
    expect(accountOf((await complete()).envelope)).toEqual(['ada@example.com', 'google', 'global'])
    expect((await client.call('GET', '/api/user/info', { token: first })).response.status).toBe(401)
    // The management token is good for one completion.
    expect((await complete()).response.status).toBe(401)
  })

  it('lowers the limit only as far as devices are signed out', async () => {
    const token = await client.signIn('ada@example.com', { 'x-platform': 'mac' })
    await client.signIn()
    const lower = () => client.call('PATCH', '/api/user/session-settings', { body: { maxDevices: 1 }, token })
    // Two devices against a wanted limit of one means that 2 - 1 = 1 must go first; the limit is
    // not lowered by this call.
    expect((await lower()).envelope).toMatchObject({
      code: 1011,
      data: { activeCount: 2, requiredRevocations: 1, requestedMaxDevices: 1 },
    })
    // Keeps the session whose token makes the call, which is why the same token can lower the
    // limit next.
    await client.call('POST', '/api/user/sessions/revoke-others', { token })
    expect((await lower()).envelope.data).toMatchObject({ activeCount: 1, maxDevices: 1 })
    // toMatchObject also compares the length of arrays, so this proves that a single session is
    // left. It is the caller's own, which cannot be revoked from here.
    expect((await client.call('GET', '/api/user/sessions', { token })).envelope.data).toMatchObject({
      sessions: [{ clientName: 'Vavuze ZI', isCurrent: true, canRevoke: false }],
      currentSessionId: readToken(token)!.sid,
    })
  })
})

it('lets a user into an organisation by invitation, and refuses one that they are not in', async () => {
  // One organisation that the user belongs to, 501, and one invitation, which leads to 502.
  Object.assign(service.world.settings, { organisations: 1, invitations: 1 })
  const token = await client.signIn()
  const contexts = async () =>
    (await client.call('GET', '/api/user/account_contexts', { token })).envelope.data.contexts as {
      enterpriseAccountId: number | null
    }[]
  // Any endpoint that respects the account context would do here; the header names the
  // organisation to act in.
  const inSecond = () =>
    client.call('GET', '/api/user_time_credit/statistics', { token, headers: { 'x-account-context': '502' } })
  // null is the user's own space, which comes first in the list.
  expect((await contexts()).map((one) => one.enterpriseAccountId)).toEqual([null, 501])
  // Tried before the invitation is accepted, so that the success at the end can only come from
  // accepting it.
  expect((await inSecond()).envelope.code).toBe(5010)

  const pending = (await client.call('GET', '/api/enterprise/invitation/pending', { token })).envelope
  const [{ id }] = pending.data as unknown as [{ id: number }]
  await client.call('POST', `/api/enterprise/invitation/accept?invitationId=${id}`, { token })
  expect((await contexts()).map((one) => one.enterpriseAccountId)).toEqual([null, 501, 502])
  expect((await inSecond()).envelope.success).toBe(true)
})

it('forgets a deleted account, and still confirms the sign-out that follows', async () => {
  // Collects seven values in a fixed order: the nickname, the device limit and five whole answers.
  // Promise.all keeps the order of the paths, so two readings can be compared place by place.
  const read = async (token: string) => {
    const get = async (path: string) => (await client.call('GET', `/api/${path}`, { token })).envelope.data
    const own = await Promise.all(
      [
        'user/account_contexts',
        'user/ai-config',
        'user/personalization',
        'user/settings',
        'voice-clone/status',
      ].map(get),
    )
    return [(await get('user/info')).nickname, (await get('user/sessions')).maxDevices, ...own]
  }
  const token = await client.signIn()
  // Read before any change, as the measure for the account that is created after the deletion.
  const fresh = await read(token)
  const { world } = service
  const changes: [method: string, path: string, body: Fields][] = [
    ['POST', 'nickname', { nickname: 'Countess' }],
    ['PATCH', 'ai-config', { context: 'I install warehouse equipment.' }],
    ['POST', 'ai-config/keywords', { entries: [{ hotWord: 'Kestrel' }] }],
    ['PATCH', 'personalization', { enabled: false }],
    ['POST', 'settings', { aiRecordTitlesEnabled: false }],
    ['PATCH', 'session-settings', { maxDevices: 3 }],
  ]
  for (const [method, path, body] of changes) await client.call(method, `/api/user/${path}`, { body, token })
  // The clone and the organisation are put straight into the world. With the six calls above, each
  // of the seven values now has something that changes it.
  cloneOf(world, readToken(token)!).hasClone = true
  createOrganisation(world, readToken(token)!.id, 'Harbour Works')
  await client.call('POST', '/api/user/wx/bind', { body: { code: 'wx-ada' }, token })
  const changed = await read(token)
  // Without this check a value that had never changed would equal the fresh one in the end and
  // prove nothing about deletion.
  for (const [at, data] of fresh.entries()) expect(changed[at]).not.toEqual(data)

  const body = { type: 'email', code: '000000' }
  await client.call('POST', '/api/user/deleteWithVerifyCode', { body, token })
  expect((await client.call('GET', '/api/user/info', { token })).response.status).toBe(401)
  // The deleted account's token still gets a success here, though the line before shows it refused
  // elsewhere.
  expect((await client.call('POST', '/api/user/logout', { token })).envelope.success).toBe(true)
  const wechat = { code: 'wx-ada', state: 's' }
  const entered = await client.call('POST', '/api/user/wx/loginWithCode', { body: wechat })
  // The WeChat binding is not among the seven values, so it is checked on its own: the code is
  // unknown again and asks for an address.
  expect(entered.envelope.data).toEqual({ needBindPhone: true })
  // The same default address signs in again and must find a new account, equal in all seven values
  // to the first reading.
  const again = await client.signIn()
  expect(await read(again)).toEqual(fresh)
})

it('gives no titles to the records of whoever has switched them off', async () => {
  // No waiting time, so a title can be there as soon as the records are read.
  service.world.settings.titleDelayMs = 0
  const token = await client.signIn()
  // Stores the setting first, then holds one short meeting. Waiting for `closed` keeps the next
  // meeting, and the reading of the records, from starting before this one has ended.
  const meet = async (aiRecordTitlesEnabled: boolean) => {
    await client.call('POST', '/api/user/settings', { body: { aiRecordTitlesEnabled }, token })
    const line = await client.begin(token, { modeCode: 'pair', transLangList: ['en-zh', 'zh-en'] })
    await line.speak(1)
    line.say('stop')
    await line.closed
  }
  // One after the other, so the ids tell them apart: 1001 was held with titles on, 1002 with
  // titles off.
  for (const isOn of [true, false]) await meet(isOn)
  // The limit is above the two expected records, so an extra one would show and fail the test.
  const { envelope } = await client.call('GET', '/api/trans_task/recent?limit=3', { token })
  const records = envelope.data as unknown as { id: number; useCustomName: boolean }[]
  // The newest record comes first. useCustomName is true for the one that was given a title.
  expect(records.map(({ id, useCustomName }) => [id, useCustomName])).toEqual([
    [1002, false],
    [1001, true],
  ])
})

it('gives an installation one place in the onboarding experiment', async () => {
  // Fixes the group, so the test does not depend on how installations are divided.
  service.world.settings.onboarding = 'treatment'
  const body = { deviceInstanceId: 'ci_1', layout: 'desktop', clientVersion: '3.0.0' }
  const assign = async () =>
    (await client.call('POST', '/api/onboarding/rollout/assign', { body })).envelope.data
  const assignment = await assign()
  expect(assignment).toMatchObject({ featureEnabled: true, showOnboarding: true, group: 'treatment' })
  // 36 characters of hex digits and hyphens, the length of a UUID, then a dot and 43 URL-safe
  // characters, as many as 32 bytes take in base64url without padding.
  expect(assignment.credential).toMatch(/^[0-9a-f-]{36}\.[\w-]{43}$/)
  // The same deviceInstanceId must lead to the same assignment, or a restart could move an
  // installation to another group.
  expect((await assign()).assignmentId).toBe(assignment.assignmentId)
  // No sign-in is involved; the credential in the header is what admits the event.
  const tell = (credential: string) =>
    client.call('POST', '/api/onboarding/rollout/event', {
      body: { event: 'signup_viewed' },
      headers: { 'x-onboarding-experiment': credential },
    })
  expect((await tell(assignment.credential as string)).response.status).toBe(200)
  expect((await tell('another')).response.status).toBe(401)
})

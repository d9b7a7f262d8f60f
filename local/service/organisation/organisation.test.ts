/*
 * Exercises the organisation calls end to end: one local service runs for all the tests, and its
 * world is reset before each. Most of them act as people of the first sample organisation, number
 * 71. `signedInAs` signs a person in and returns a function that calls in their workspace, while
 * `startTaskOf` opens a socket and starts a live task there. Account numbers can be looked up only
 * once the sample exists, so a test signs somebody in before it uses `accountOf`. The last test
 * needs no service and calls `seatPeriods` directly.
 */
import { AwsClient } from 'aws4fetch'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import type { Fields } from '../http'
import { type LocalService, startService } from '../server'
import { clientOf, Line } from '../testing'
import { bookUsage } from '../usage/ledger'
import { allOrganisations } from './model'
import { findSample } from './samples'
import { seatPeriods } from './seatPeriods'

let service: LocalService
beforeAll(async () => {
  service = await startService()
})
afterAll(() => service.close())
beforeEach(() => service.world.reset())

/**
 * Read afresh at each use, because the reset before a test leaves an earlier object stale. It
 * finds the sample but doesn't make it, hence the assertion that it is there.
 */
const sample = () => findSample(service.world, 0)!
const accountOf = (mailbox: string) =>
  sample().members.find(({ target }) => target.startsWith(`${mailbox}@`))!.accountId

/** Calls as one of the sample's people, in its workspace. */
async function signedInAs(mailbox: string) {
  const client = clientOf(service)
  const token = await client.signIn(`${mailbox}@northlight.example`)
  // Comes before `accountOf`, which fails while the sample organisation doesn't exist.
  // `startTaskOf` makes no such call; the tests that use it call `signedInAs` first.
  await client.call('GET', '/api/user/account_contexts', { token })
  const headers = { 'x-account-context': String(accountOf(mailbox)) }
  return async (method: string, path: string, body?: Fields) =>
    (await client.call(method, `/api/enterprise${path}`, { token, headers, body })).envelope
}

/** Starts a task of one of the sample's people in its workspace. */
async function startTaskOf(mailbox: string): Promise<Line> {
  const client = clientOf(service)
  const token = await client.signIn(`${mailbox}@northlight.example`)
  const { wsEndpoint, launchToken } = await client.resolve(token)
  const query = `token=${token}&enterpriseAccountId=${accountOf(mailbox)}`
  const line = new Line(`${service.wsUrl}${String(wsEndpoint)}?${query}`)
  await line.opened
  line.say('start', { launchToken, modeCode: 'one_way', targetLangs: ['en'] })
  return line
}

/**
 * Returns a function, since the table below is built before the service has started and no account
 * can be looked up yet. The test calls it after signing in.
 */
const changeRole = (mailbox: string, role: number) => () =>
  `/member/changeRole?targetEnterpriseAccountId=${accountOf(mailbox)}&newRole=${role}`

// In this table a new role of 3 promotes, 2 demotes and 1 is the owner, so the numbers don't
// follow rank. 5013 is the refusal of `rights.ts`, which also meets the call for 72: the
// organisation named in the query must be the caller's own, 71. The codes 400 and 5012 are for
// callers whose role lets them in, but who ask for something that can't be done.
it.each([
  ['priya', 'read the knowledge base', 'GET', () => '/ai-config?enterpriseId=71', 0],
  ['priya', 'list the members', 'GET', () => '/member/page?enterpriseId=71', 5013],
  ['priya', 'promote herself', 'POST', changeRole('priya', 3), 5013],
  ['tomas', 'promote a member', 'POST', changeRole('priya', 3), 0],
  ['tomas', 'demote an administrator', 'POST', changeRole('wei', 2), 5013],
  ['tomas', 'delete the organisation', 'DELETE', () => '/delete', 5013],
  ['maya', 'demote an administrator', 'POST', changeRole('wei', 2), 0],
  ['maya', 'name a second owner', 'POST', changeRole('wei', 1), 400],
  ['maya', 'read another organisation', 'GET', () => '/ai-config?enterpriseId=72', 5013],
  ['maya', 'leave', 'POST', () => `/member/leave?targetEnterpriseAccountId=${accountOf('maya')}`, 400],
  [
    'maya',
    'make another leave',
    'POST',
    () => `/member/leave?targetEnterpriseAccountId=${accountOf('wei')}`,
    5012,
  ],
])('decides whether %s may %s', async (mailbox, _what, method, path, code) => {
  const call = await signedInAs(mailbox)
  expect((await call(method, path())).code).toBe(code)
})

// Two of the four addresses conflict, which keeps the other two from being invited as well. Priya
// is recognised despite the capital letter, and comes back as it was typed. Viktor declined his
// invitation, so he is no conflict.
it('invites all or nobody', async () => {
  const call = await signedInAs('tomas')
  const emails = [
    'new@b.co',
    'Priya@northlight.example',
    'ingrid@northlight.example',
    'viktor@northlight.example',
  ]
  // A copy, because `addInvitation` pushes to this same array: without it the last check would
  // compare the array with itself.
  const before = structuredClone(sample().invitations)
  expect((await call('POST', '/member/invite', { emails, creditSetId: null })).data.conflicts).toEqual([
    { recipient: emails[1], reason: 'ALREADY_MEMBER' },
    { recipient: emails[2], reason: 'ALREADY_PENDING' },
  ])
  expect(sample().invitations).toEqual(before)
})

// With the setting at 1, a stranger who signs in becomes a member of the first sample with role 3.
// Maya has to keep role 1 beside her.
it('lets no setting take an organisation from its owner', async () => {
  service.world.settings.organisations = 1
  const client = clientOf(service)
  const token = await client.signIn('eve@example.com')
  await client.call('GET', '/api/user/account_contexts', { token })
  const roles = sample().members.map(({ target, role }) => [target, role])
  expect(roles).toContainEqual(['maya@northlight.example', 1])
  expect(roles).toContainEqual(['eve@example.com', 3])
})

it.each(['removed', 'gone by themselves'])('ends the tasks there of members who are %s', async (how) => {
  const remove = await signedInAs('maya')
  const leave = await signedInAs('priya')
  const accountId = accountOf('priya')
  const line = await startTaskOf('priya')
  // Waits until the task runs, so that the removal has something to end. The check at the end
  // reads task 1001, and so relies on the numbering after a reset.
  await line.hears('start_response')
  const answer =
    how === 'removed'
      ? await remove('POST', '/member/remove', {
          targetEnterpriseAccountId: accountId,
          verifyCode: '000000',
        })
      : await leave('POST', `/member/leave?targetEnterpriseAccountId=${accountId}`)
  expect(answer.success).toBe(true)
  expect(await line.hears('error')).toMatchObject({ reasonCode: 'task_already_completed' })
  expect(service.world.tasks.get(1001)!.state).toBe('ended')
})

// Noah has no limit of his own at first. With 40 hours booked, a limit of 40 for the organisation
// leaves him nothing; his own limit of 81 then overrides it. The time left ends one hour above
// that of the first start, which fits a limit of 80 hours there.
it("lets a member start tasks up to their limit: the organisation's, or their own", async () => {
  const call = await signedInAs('maya')
  const workspace = String(accountOf('noah'))
  async function start() {
    const line = await startTaskOf('noah')
    // A refused start answers with `error` and not with `start_response`, so waiting for one of
    // them alone could hang.
    return Promise.race([line.hears('start_response'), line.hears('error')])
  }
  const owner = { userId: service.world.userId('noah@northlight.example'), workspace }
  const task = { id: 1, owner, startedAt: Date.now(), modeCode: 'one_way', targets: ['en'] }
  // The ledger counts seconds and the limits count hours. This task is made up for the booking and
  // is not started.
  bookUsage(service.world, task, 40 * 3600)

  const { remainingTime } = (await start()).data
  await call('POST', '/usage_limit', { memberMonthlyUsageLimit: 40 })
  expect(await start()).toMatchObject({ action: 'error', msg: expect.stringContaining('usage limit') })
  await call('POST', '/member/usage_limit', {
    targetEnterpriseAccountId: workspace,
    memberMonthlyUsageLimit: 81,
  })
  expect((await start()).data.remainingTime).toBe(Number(remainingTime) + 3600)
})

it('starts a new organisation with a bonus, and has its owner pay in for what that does not cover', async () => {
  const client = clientOf(service)
  const token = await client.signIn('ada@example.com')
  await client.call('POST', '/api/enterprise/create_with_payment', {
    token,
    body: { name: 'Ravel', money: 0 },
  })
  // New organisations are added at the end of the list, so the last one is Ravel, and its first
  // member is the owner.
  const headers = {
    'x-account-context': String(allOrganisations(service.world).at(-1)!.members[0]!.accountId),
  }
  const read = async (path: string) =>
    (await client.call('GET', `/api/enterprise${path}`, { token, headers })).envelope.data
  const standing = async () => [
    await read('/prepaid/balance'),
    (await read('/order/page')).total,
    await read('/can_delete'),
  ]
  expect(await standing()).toEqual([50, 0, true])
  await client.call('POST', '/_local/seat', { body: { target: 'ada@example.com', months: 12 } })
  // The bonus of 50 doesn't cover the 288 for twelve months, so 500 is paid in, which makes the
  // one order. 262 remain.
  expect(await standing()).toEqual([50 + 500 - 288, 1, false])
})

it('takes a logo only with the keys that it gave, under the name that it gave', async () => {
  const call = await signedInAs('maya')
  const token = (await call('GET', '/logo/sts_token')).data as Record<string, string>
  const address = `${token.endpoint}/${token.bucket}/${token.uploadPath}${token.fileNamePrefix}.png`
  const put = async (url: string, secretAccessKey: string, signQuery: boolean) => {
    const keys = { accessKeyId: token.accessKeyId!, secretAccessKey, sessionToken: token.securityToken }
    const request = { method: 'PUT', body: 'picture', headers: { 'content-type': 'image/png' } }
    const storage = new AwsClient({ ...keys, service: 's3' })
    // `signQuery` puts the signature in the address instead of a header, and `allHeaders` has the
    // content type signed too, which aws4fetch leaves out otherwise. Both ways of signing are
    // tried.
    return (await storage.fetch(url, { ...request, aws: { signQuery, allHeaders: true } })).status
  }
  expect(await put(address, 'guessed', false)).toBe(403)
  // The right key with another organisation's path: this needs `/71/` in the address, or the
  // replacement would change nothing and the upload would succeed.
  expect(await put(address.replace('/71/', '/72/'), token.accessKeySecret!, false)).toBe(403)
  // Nothing has been stored under this address so far, so it can't become the logo yet.
  expect((await call('PUT', '/logo', { logoUrl: address })).success).toBe(false)

  expect(await put(address, token.accessKeySecret!, true)).toBe(200)
  await call('PUT', '/logo', { logoUrl: address })
  expect(await (await fetch(String((await call('GET', '/info')).data.logoUrl))).text()).toBe('picture')
})

// Each end is counted from 31 January, not from the end before: one month on is 28 February, two
// are 31 March again. The last `to` equals `now` at 31 March, and an end no longer belongs to its
// period, so a third one is already running.
it("counts a seat's months from its first day, also through short ones", () => {
  const seat = { startedAt: Date.UTC(2025, 0, 31), creditMonth: 1, isPaused: false, renewNext: true }
  const ends = seatPeriods(seat, Date.UTC(2025, 2, 31)).map(({ to }) =>
    new Date(to).toISOString().slice(5, 10),
  )
  expect(ends).toEqual(['02-28', '03-31', '04-30'])
})

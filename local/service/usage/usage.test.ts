/*
 * Follows usage from its booking to the reports that a user reads. The tests share one service,
 * whose world is reset and whose token is renewed before each of them. Usage comes from a live
 * line, from samples with a chosen start or from the seeding route, and is read back over HTTP or
 * from the ledger.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { removeRecord } from '../records/removal'
import { addSample } from '../records/samples'
import { type LocalService, startService } from '../server'
import { clientOf } from '../testing'
import { selectUsage } from './ledger'

const ADA = 'ada@example.com'
let service: LocalService
let client: ReturnType<typeof clientOf>
let token: string

beforeAll(async () => {
  service = await startService()
  client = clientOf(service)
})
afterAll(() => service.close())
beforeEach(async () => {
  service.world.reset()
  token = await client.signIn(ADA)
})

const read = async (path: string, headers?: Record<string, string>) =>
  (await client.call('GET', `/api/credit_usage/my/${path}`, { token, headers })).envelope.data

/**
 * Each meeting counts 60 seconds, so the totals below are 60 for each one selected.
 */
function meet(start: string, target = ADA, workspace: string | null = null): void {
  const owner = { userId: service.world.userId(target), workspace }
  addSample(service.world, owner, 0, { startedAt: Date.parse(start), seconds: 60 })
}

it('books what a task hears once for each language, and keeps that when its record is deleted', async () => {
  const line = await client.begin(token, {
    modeCode: 'multi_target',
    targetLangs: ['en', 'zh', 'de'],
  })
  line.sound(5000)
  // The ping follows 40 frames of 128 ms, or 5.12 s. The entry shows 5 s, doubled to 10, while the
  // purse holds 10.24 and is rounded below.
  line.say('ping')
  await line.hears('pong')
  removeRecord(service.world, [...service.world.tasks.keys()][0]!)
  expect(await read('page?includeSummary=true')).toMatchObject({
    records: [{ rawDuration: 5, billingMultiplier: 2, deductTime: 10, taskDeleted: true }],
    summary: { totalDeductTime: 10 },
  })
  expect(Math.round(service.world.used(service.world.userId(ADA)))).toBe(10)
})

it.each([
  ['Europe/Berlin', { '2025-10-27': 1, '2025-10-26': 2 }],
  ['America/Los_Angeles', { '2025-10-26': 2, '2025-10-25': 1 }],
  ['Asia/Shanghai', { '2025-10-27': 2, '2025-10-26': 1 }],
])('counts days as %s does, over the night in which Europe’s clocks go back', async (zone, counts) => {
  // In Berlin these are 0:00 and 23:59 on the 26th, a day of 25 hours, and 0:00 on the 27th. A
  // fixed offset of two hours would move the second to the 27th, one of one hour the first to the
  // 25th.
  for (const start of ['2025-10-25T22:00Z', '2025-10-26T22:59Z', '2025-10-26T23:00Z']) meet(start)
  const { days } = (await read(`daily?timeZone=${zone}`)) as { days: { date: string; recordCount: number }[] }
  expect(Object.fromEntries(days.map(({ date, recordCount }) => [date, recordCount]))).toEqual(counts)
})

it('shows a user their own usage in one workspace, and an organisation that of all its members', async () => {
  service.world.settings.organisations = 1
  meet('2025-01-01')
  meet('2025-02-01')
  meet('2025-02-01', ADA, '501')
  meet('2025-02-01', 'bob@example.com', '501')
  // The end is exclusive: the meeting at midnight UTC on 1 February falls out, which leaves 60 of
  // the user's own 120.
  const january = `startDate=${Date.parse('2025-01-01')}&endDate=${Date.parse('2025-02-01')}`
  expect(await read(`summary?${january}&includeLifetimeTotal=true`)).toEqual({
    totalDeductTime: 60,
    lifetimeTotal: 120,
  })
  expect(await read('summary', { 'x-account-context': '501' })).toEqual({ totalDeductTime: 60 })
  expect(selectUsage(service.world, { workspace: '501' })).toHaveLength(2)
})

it('gives an account thousands of records, and takes them away again', async () => {
  await client.call('POST', '/_local/usage', { body: { target: ADA, history: 'many' } })
  // Seeding stops at 3000 by default, so page 150 of 20 is the last. Meetings whose record was
  // removed still count.
  expect(await read('page?page=150&size=20')).toMatchObject({ current: 150, pages: 150, total: 3000 })
  await client.call('POST', '/_local/usage', { body: { target: ADA, history: 'none' } })
  expect(await read('page')).toMatchObject({ records: [], pages: 0 })
})

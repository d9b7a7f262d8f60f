// @vitest-environment node
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { createAccountUsage, type CreditStatistics } from './accountUsage'

/**
 * Each call of the fake `fetchStatistics` stays open and files its `resolve` and `reject` in
 * `answers`, in order of the calls, so a test can settle requests late or out of order. `place` is
 * read anew through the getters, so changing it in a test switches user or workspace under a
 * running request.
 */
function setUp() {
  const place: { user: number | null; workspace: string | null } = { user: 1, workspace: null }
  const answers: { resolve: (record: CreditStatistics) => void; reject: (error: Error) => void }[] = []
  const fetchStatistics = vi.fn(
    () => new Promise<CreditStatistics>((resolve, reject) => void answers.push({ resolve, reject })),
  )
  const usage = createAccountUsage({
    getUserId: () => place.user,
    getWorkspace: () => place.workspace,
    fetchStatistics,
  })
  return { ...usage, place, answers, fetchStatistics }
}

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

describe('account usage', () => {
  it('gives everybody who asked the outcome of the newest request', async () => {
    const usage = setUp()
    const asked = [
      usage.getUserCreditStatistics(),
      usage.getUserCreditStatistics(),
      usage.getUserCreditStatistics(),
    ]
    // `load` reaches the fetch without waiting, so the answers exist as soon as the calls return.
    usage.answers[0]!.resolve({ totalUsedTime: 1 })
    usage.answers[1]!.reject(new Error('offline'))
    // One turn lets both settled loads run to their end. Neither is the newest, so they may touch
    // neither the record nor the flags.
    await Promise.resolve()
    expect([usage.isInitialized.value, usage.isLoading.value, usage.loadFailed.value]).toEqual([
      false,
      true,
      false,
    ])
    usage.answers[2]!.resolve({ totalUsedTime: 3, availableTime: 60 })
    // The first load returned false and the second failed, yet those callers wait on until the
    // third is through.
    expect(await Promise.all(asked)).toEqual([true, true, true])
    expect(usage.creditStatistics.value).toMatchObject({ totalUsedTime: 3, availableTime: 60 })
    expect([usage.isInitialized.value, usage.isLoading.value]).toEqual([true, false])
  })

  it('forgets everything at a sign-out, also what is still on its way', async () => {
    const usage = setUp()
    const asked = usage.getUserCreditStatistics()
    // The reset raises `latest`, so the answer that comes next belongs to an outdated request.
    usage.resetState()
    usage.answers[0]!.resolve({ totalUsedTime: 1 })
    expect(await asked).toBe(false)
    expect([usage.creditStatistics.value, usage.isInitialized.value]).toEqual([{ totalUsedTime: 0 }, false])
  })

  it('drops an answer for the workspace before, and keeps the old record in sight until the new one is here', async () => {
    const usage = setUp()
    const first = usage.getUserCreditStatistics({ showError: false })
    usage.answers[0]!.resolve({ totalUsedTime: 1 })
    await first
    const second = usage.getUserCreditStatistics()
    usage.place.workspace = 'org'
    usage.answers[1]!.resolve({ totalUsedTime: 2 })
    expect(await second).toBe(false)
    // Left unanswered on purpose: the identity changes from `1:null` to `1:org`, which takes back
    // `isInitialized` at once but leaves the record.
    void usage.getUserCreditStatistics()
    expect(usage.isInitialized.value).toBe(false)
    expect(usage.creditStatistics.value.totalUsedTime).toBe(1)
    expect(usage.fetchStatistics.mock.calls).toEqual([
      [{ showError: false, accountContextSnapshot: null }],
      [{ accountContextSnapshot: null }],
      [{ accountContextSnapshot: 'org' }],
    ])
  })

  it('says that the newest request failed and keeps the record before', async () => {
    const usage = setUp()
    const asked = usage.getUserCreditStatistics()
    usage.answers[0]!.reject(new Error('offline'))
    // A failure comes as false, not as a rejection.
    expect(await asked).toBe(false)
    expect([usage.loadFailed.value, usage.isLoading.value]).toEqual([true, false])
  })
})

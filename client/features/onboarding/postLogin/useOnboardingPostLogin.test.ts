/*
 * Drives the post-login flow against a fake service and an account held in memory. Knowledge is
 * queued before each test; `setUp` then builds the flow, and the tests call `start`, `confirm`,
 * `skip` and `cancel` as the dialogs would. They compare the visible stage and error with what
 * reached the account or the service. Without a stored trial session the flow writes through
 * `save`, with one it claims through the service.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { AiConfigRecord } from '@/features/assistant'
import {
  hasPendingOnboardingPostLogin,
  queueOnboardingPostLogin,
  readPendingOnboardingKnowledge,
  savePendingOnboardingKnowledge,
} from '../handoff/pendingKnowledge'
import { storeOnboardingSession } from '../service/storedSession'
import {
  fakeOnboardingService,
  type FakeOnboardingService,
  refusal,
  sessionOf,
} from '../testing/fakeOnboardingService'
import { type PostLoginOptions, useOnboardingPostLogin } from './useOnboardingPostLogin'

/**
 * The capital "A" meets an account's "a" below, to show that duplicates are found regardless of
 * case and that the account's spelling wins.
 */
const KNOWLEDGE = { keywords: ['A', 'c'], context: 'New.' }

let service: FakeOnboardingService
beforeEach(async () => {
  service = await fakeOnboardingService()
  queueOnboardingPostLogin(KNOWLEDGE)
})

function setUp(settings: Partial<AiConfigRecord> = {}) {
  const account = { isActivated: false, keywords: '', context: '', ...settings }
  const user = { id: '7' }
  // Each load hands out a copy. With the live object, the flow's baseline would change along with
  // the account and no difference would be noticed.
  const load = vi.fn<PostLoginOptions['load']>(async () => ({ ...account }))
  // Saving writes into the same account that later loads read, and the assigned object makes the
  // answer true.
  const save = vi.fn<PostLoginOptions['save']>(async (record) => Boolean(Object.assign(account, record)))
  const flow = useOnboardingPostLogin({
    userId: () => user.id,
    transition: async () => {},
    shouldAskSource: async () => false,
    sourceCompleted() {},
    saved() {},
    load,
    save,
  })
  return { ...flow, account, user, load, save, shown: () => [flow.stage.value, flow.error.value] }
}

it('imports without asking into an existing account that has nothing', async () => {
  savePendingOnboardingKnowledge(KNOWLEDGE, 'existing-account')
  const { start, account, shown } = setUp()
  await start()
  expect(account).toEqual({ isActivated: true, keywords: 'A, c', context: 'New.' })
  expect([shown(), hasPendingOnboardingPostLogin('7')]).toEqual([['idle', ''], false])
})

// In the first row "A" is dropped as a duplicate of "a", and "c" comes last. In the second row
// `start` already claims without asking, so `confirm` finds no open dialog and does nothing.
it.each([
  ['an account with settings', { keywords: 'a，B', context: 'Old.' }, 'a, B, c', 'Old.\n\nNew.'],
  ['an empty account', {}, 'A, c', 'New.'],
])('brings nothing into %s that was removed after the trial', async (_, settings, keywords, context) => {
  savePendingOnboardingKnowledge(KNOWLEDGE, 'existing-account')
  storeOnboardingSession(sessionOf('old'))
  service.answers['claim-preview'] = () => ({ revision: 'r1', keywords: 'A, removed', context: 'Removed.' })
  const { start, confirm, shown } = setUp(settings)
  await start()
  await confirm()
  expect(service.calls.at(-1)).toMatchObject({ name: 'claim', body: { keywords, context } })
  expect(shown()).toEqual(['idle', ''])
})

it('shows a stale claim again, and sends the next one with the new revision', async () => {
  storeOnboardingSession(sessionOf('old'))
  let revision = 'r1'
  // The fake reads `revision` at each call, so changing it later makes the one already fetched
  // stale.
  service.answers['claim-preview'] = () => ({ revision })
  service.answers.claim = (body) => body.revision === revision || refusal('knowledge_changed')
  const { start, confirm, shown, save, load, account } = setUp()
  await start()
  revision = 'r2'
  // Between the last look at the account and the claim.
  load.mockResolvedValueOnce({ ...account })
  // The flow's next load still gives the old copy and passes the baseline check. The claim with
  // "r1" is then refused, and the reload brings "evening".
  account.keywords = 'evening'
  await confirm()
  expect(shown()).toEqual(['merge', 'changed'])
  await confirm()
  expect(service.calls.at(-1)?.body).toMatchObject({ revision: 'r2', keywords: 'evening, A, c' })
  // The claim does the writing here, so `save` must stay unused.
  expect([shown(), save.mock.calls]).toEqual([['idle', ''], []])
})

it('keeps the knowledge through each failure, and saves it once', async () => {
  const { start, confirm, skip, shown, load, save, account } = setUp()
  const offline = new Error('offline')
  load.mockRejectedValueOnce(offline)
  await start()
  expect(shown()).toEqual(['error', 'loadFailed'])

  await start()
  save.mockResolvedValueOnce(false)
  await confirm()
  expect([shown(), readPendingOnboardingKnowledge()]).toEqual([['merge', 'saveFailed'], KNOWLEDGE])

  // The first answer serves the check before saving, the second the refresh after it. Only the
  // refresh fails, so the knowledge is already in the account.
  load.mockResolvedValueOnce({ ...account }).mockRejectedValueOnce(offline)
  await confirm()
  expect(shown()).toEqual(['error', 'syncFailed'])
  await skip()
  // Two calls are the refused save and the successful one; `skip` repeated just the refresh.
  expect([shown(), save.mock.calls.length]).toEqual([['idle', ''], 2])
})

it('saves nothing for an account that takes over, and keeps the work for its owner', async () => {
  const { start, confirm, user, save, cancel, shown } = setUp()
  await start()
  // Not awaited, so that the user changes while the import is still waiting for its load.
  const importing = confirm()
  user.id = '8'
  cancel()
  await importing
  await start()
  expect([shown(), save.mock.calls, hasPendingOnboardingPostLogin('7')]).toEqual([['idle', ''], [], true])
})

it('leaves the work of a signed-in user for the next sign-in', async () => {
  queueOnboardingPostLogin(KNOWLEDGE, 'signed-in', 7)
  const { start, stage } = setUp({ context: 'Old.' })
  await start()
  // Work queued by a signed-in user is deferred, and a plain `start` leaves it alone.
  expect(stage.value).toBe('idle')
  await start(true)
  expect(stage.value).toBe('merge')
})

it('offers an existing account what was reviewed, together with what a later onboarding brings', async () => {
  savePendingOnboardingKnowledge(KNOWLEDGE, 'existing-account', 7)
  queueOnboardingPostLogin({ keywords: ['d'], context: '' }, 'signed-in', 7)
  // Queuing nothing must not discard what is already waiting.
  queueOnboardingPostLogin(null, 'signed-in', 7)
  const { start, shown, keywords, context } = setUp({ context: 'Old.' })
  await start(true)
  expect([shown(), keywords.value, context.value]).toEqual([['merge', ''], ['A', 'c', 'd'], 'Old.\n\nNew.'])
})

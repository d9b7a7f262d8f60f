/*
 * Runs short scripts of sign-ins, expiries and departures against `useTextWithoutRecordStore` on a
 * fresh pinia, and checks whether a meeting's text survives and whether it is the only copy. The
 * helpers act on the shared stores, while `origin` is captured in organisation 1 before each test,
 * so later steps change what holds when the meeting ends but not where it began. The last two
 * tests cover how the texts and records of several meetings merge.
 */
import { createPinia, disposePinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { nextTick } from 'vue'
import { sleep } from '@shared/util/time'
import { useAuthStore } from '../account/authStore'
import { useAccountContextStore } from '../account/contextStore'
import type { AccountContext } from '../account/types'
import type { AuthCredentials } from '../credentials/record'
import { tokenOf } from '../http/testing/fakeService'
import { type MeetingOrigin, useTextWithoutRecordStore } from './textWithoutRecord'

const NOBODY: AuthCredentials = { version: 1, token: null, userId: null, region: 'global' }
const signOut = (): void => useAuthStore().syncCredentials(NOBODY)
const expire = (): void => useAuthStore().syncCredentials({ ...NOBODY, expiredUserId: '7' })

function signInAs(id: number, ...organisations: number[]): void {
  useAuthStore().syncCredentials({ ...NOBODY, token: tokenOf({ id }), userId: String(id) })
  useAccountContextStore().contexts = [
    { contextType: 'personal' },
    ...organisations.map((one): AccountContext => ({ contextType: 'enterprise', enterpriseAccountId: one })),
  ]
}
/**
 * `stay` and `leave` both sign in user 7, but only `stay` lists organisation 1, where the meeting
 * began; after `leave` its record is out of reach.
 */
const stay = (): void => signInAs(7, 1, 2)
const leave = (): void => signInAs(7, 2)
const giveWay = (): void => signInAs(8, 3)
const loseLine = (): unknown =>
  vi.mocked(useAccountContextStore().fetchAccountContexts).mockRejectedValueOnce(new Error('offline'))
/**
 * The `online` event prompts another try of the workspace request that `loseLine` made fail, and
 * the pause lets the pending `keep` finish before anything is checked.
 */
async function returnToLine(): Promise<void> {
  window.dispatchEvent(new Event('online'))
  await sleep(0)
}

let origin: MeetingOrigin
const end = (): unknown => useTextWithoutRecordStore().keep(origin, 55, () => 'Good morning')
const goOn = (): void => useTextWithoutRecordStore().closeIfInRecord('55')

beforeEach(() => {
  const pinia = createPinia()
  setActivePinia(pinia)
  onTestFinished(() => disposePinia(pinia))
  // Answers without touching `contexts`, so `signInAs` alone decides which organisations are
  // known.
  vi.spyOn(useAccountContextStore(), 'fetchAccountContexts').mockResolvedValue({} as never)
  stay()
  useAccountContextStore().switchToEnterprise(1)
  origin = useTextWithoutRecordStore().originOfMeeting()
})

it.each<[string, 'only copy' | 'has a record' | null, (() => unknown)[]]>([
  ['in an organisation that is still open', null, [end, leave]],
  ['in an organisation that was left', 'only copy', [leave, end]],
  [
    'in an organisation that was left, as is known only later',
    'only copy',
    [loseLine, () => void end(), leave, returnToLine],
  ],
  ['in an organisation that was left, and whose session expires', 'only copy', [leave, end, expire, leave]],
  ['whose session expired', 'has a record', [expire, end]],
  ['whose session expired, and whose owner is back', 'has a record', [expire, end, stay]],
  ['whose session expired, and which goes on', null, [expire, end, stay, goOn]],
  ['whose session expired before the organisation was left', 'only copy', [expire, end, leave]],
  ['whose owner made way for another account', null, [giveWay, end]],
  ['whose owner makes way for another account at its end', null, [leave, () => void end(), giveWay]],
  ['whose owner makes way for another account later', null, [leave, end, giveWay]],
  ['whose session expired before another account comes', null, [expire, end, giveWay]],
  ['whose owner has signed out', null, [leave, end, signOut]],
  ['whose session expired before a sign-out', null, [expire, end, signOut]],
])('settles what becomes of the text of a meeting %s', async (_, becomes, steps) => {
  // Steps run strictly in turn, so the row with `loseLine` discards the promise of `end`: awaiting
  // it would hold up the `returnToLine` that it needs. The store's watcher on `contexts` isn't
  // synchronous, hence the tick after each step.
  for (const step of steps) {
    await step()
    await nextTick()
  }
  const { kept, hasOnlyCopy } = useTextWithoutRecordStore()
  expect([kept?.text, hasOnlyCopy]).toEqual([becomes ? 'Good morning' : undefined, becomes === 'only copy'])
})

it('has the texts of two meetings until both are closed', async () => {
  leave()
  await end()
  await end()
  const texts = useTextWithoutRecordStore()
  expect(texts.kept?.text).toBe('Good morning\n\nGood morning')
  texts.close()
  expect(texts.kept).toBeNull()
})

// The first `end` has no record to offer. Task 56, whose session merely expired, then supplies
// one, while `hasOnlyCopy` stays true because of the first text. The last `end` is out of reach
// again and inherits 56 instead of clearing it.
it('has the newest record that can be had, whichever of the meetings it belongs to', async () => {
  const texts = useTextWithoutRecordStore()
  leave()
  await end()
  expect(texts.kept?.taskId).toBeNull()
  expire()
  await texts.keep({ ...origin, accountId: null }, 56, () => 'Good evening')
  expect([texts.kept?.taskId, texts.hasOnlyCopy]).toEqual([56, true])
  leave()
  await end()
  expect(texts.kept).toMatchObject({ taskId: 56, accountId: null })
})

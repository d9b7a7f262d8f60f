/*
 * Mounts a bare component that calls useHomeStart and follows what happens as accounts come,
 * change and go. The faked analytics and installation report write short lines into one shared
 * list, so a test can compare both content and order. Account changes go through the real auth
 * store, while the test decides when the request for the user is answered. Mounting the component
 * anew stands for a return to the home screen.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { h, nextTick, ref } from 'vue'
import {
  useAccountContextStore,
  useAuthStore,
  useEnterpriseInvitationStore,
  type UserInfo,
} from '@/core/account'
import { meetingPort } from '@/core/meeting'
import { connectPort } from '@/core/port'
import { fakeService, ok, tokenOf } from '@/core/http/testing/fakeService'
import { useOnboardingStore } from '@/features/onboarding'
import { useUserTimeCreditStore } from '@/realtime/usage'
import { fakeTask } from '../testing/fakeTask'
import { draw, type Screen } from '../testing/screen'
import { useHomeStart } from './useHomeStart'

/**
 * The mock factories below are moved above the imports by Vitest, so what they use has to be
 * hoisted as well.
 */
const { reported, tell, vendor } = vi.hoisted(() => {
  const reported: string[] = []
  /** What analytics waits for before it knows the user. */
  const vendor = { script: Promise.resolve() }
  // The mocked calls pass either the bare id or, for a sign-up, an object that holds it. Both end
  // up as the same text, such as "identify 1" and "signed up: 1".
  const nameOf = (who: unknown) => (typeof who === 'object' ? (who as { id: number }).id : who)
  const tell = (what: string) => async (who?: unknown) => void reported.push(`${what} ${nameOf(who)}`)
  return { reported, tell, vendor }
})

vi.mock(import('@/realtime/task'), async (original) => ({
  ...(await original()),
  useTransRecordStore: (() => fakeTask) as never,
}))
vi.mock(import('vue-router'), async (original) => ({
  ...(await original()),
  useRouter: (() => ({ hasRoute: () => false })) as never,
}))
vi.mock(import('@/core/analytics'), async (original) => ({
  ...(await original()),
  // The promise is read at the time of the call, so a test can still put in one that never
  // settles.
  identifyAnalyticsUser: (who: unknown) => vendor.script.then(() => tell('identify')(who)),
  attachOnboardingFunnelUser: tell('onboarding of') as never,
  trackUserSignedUp: tell('signed up:'),
  resetPostHogUser: () => void reported.push('forget'),
}))
vi.mock(import('./distributionChannel'), () => ({
  // A report without a user name is left out. The screen also reports on mounting, when nobody may
  // be signed in, and that would add a line that belongs to no account.
  reportDistributionChannel: ({ userName }) => void (userName && reported.push(`installed for ${userName}`)),
}))

const Home = {
  setup() {
    useHomeStart()
    return () => null
  },
}
/** The person has left the home screen and returned so often. */
const returns = ref(0)
let screen: Screen
/** The service answers who the user is when a test lets it. */
const waiting = new Map<number, () => void>()

beforeEach(async () => {
  reported.length = 0
  vendor.script = Promise.resolve()
  fakeService(ok([]))
  vi.spyOn(console, 'log').mockImplementation(() => {})
  // A changed key makes Vue unmount Home and mount a fresh one, so raising the counter by one is
  // one return to the screen.
  screen = await draw({ setup: () => () => h(Home, { key: returns.value }) })
  const auth = useAuthStore()
  waiting.clear()
  loadUserBy(async () => {
    // The id is read before the wait. An answer that arrives after a change of account therefore
    // still carries the account it was asked for.
    const id = Number(auth.userId)
    await new Promise<void>((resolve) => waiting.set(id, resolve))
    auth.user = { id } as UserInfo
  })
  Object.assign(useAccountContextStore(), { fetchAccountContexts: async () => {} })
  Object.assign(useEnterpriseInvitationStore(), { checkPendingInvitations: async () => {} })
})
afterEach(() => {
  screen.close()
  vi.restoreAllMocks()
})

const loadUserBy = (getUserInfo: () => Promise<unknown>) => Object.assign(useAuthStore(), { getUserInfo })

async function become(id: number | null, isNew = false): Promise<void> {
  const token = id && tokenOf({ id, region: 'global' })
  useAuthStore().syncCredentials({ version: 1, token: token || null, userId: String(id), region: 'global' })
  // The watcher on the account runs in the next tick, so the flag set here is in place before the
  // work after the sign-in reads it.
  useAuthStore().lastLoginWasNewUser = isNew
  await nextTick()
}
const answer = async (id: number): Promise<void> => {
  waiting.get(id)?.()
  await vi.waitFor(() => expect(reported).toContain(`installed for ${id}`))
}

it('introduces every account, also one that replaces another, and new users as such', async () => {
  await become(1, true)
  await answer(1)
  expect(reported.splice(0)).toEqual(['installed for 1', 'identify 1', 'onboarding of 1', 'signed up: 1'])
  await become(2)
  await answer(2)
  // Account 1 was there before, so analytics forgets it before account 2 is introduced. No sign-up
  // is reported, since the second account isn't marked as new.
  expect(reported.splice(0)).toEqual(['forget', 'installed for 2', 'identify 2', 'onboarding of 2'])
  await become(null)
  expect(reported).toEqual(['forget'])
})

it('says nothing about an account whose answer comes after the next has taken over', async () => {
  await become(1)
  await become(2)
  // The late answer lets the steps for account 1 go on, but each compares the account it began
  // with to the present one and does nothing.
  waiting.get(1)?.()
  await answer(2)
  expect(reported).not.toContain('onboarding of 1')
  expect(reported).not.toContain('installed for 1')
})

it.each<[string, () => void]>([
  ['the user can’t be loaded', () => loadUserBy(() => Promise.reject(new Error('unreachable')))],
  ['the analytics host never answers', () => (vendor.script = new Promise(() => {}))],
])('goes on with everything else while %s', async (_, hinder) => {
  const asked: string[] = []
  const ask = (what: string) => async () => void asked.push(what)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  loadUserBy(async () => void (useAuthStore().user = { id: 1 } as UserInfo))
  // This comes after the default user request has been set, as one of the cases replaces it with a
  // failing one.
  hinder()
  Object.assign(useAccountContextStore(), { fetchAccountContexts: ask('workspaces') })
  Object.assign(useEnterpriseInvitationStore(), { checkPendingInvitations: ask('invitations') })
  Object.assign(useOnboardingStore(), { followSignIn: ask('import') })
  await become(1)
  // The three requests start from different promises, so their order is no part of the promise
  // made here and the list is sorted first.
  await vi.waitFor(() => expect(asked.toSorted()).toEqual(['import', 'invitations', 'workspaces']))
})

it('asks for the user until there is an answer, and introduces them then', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The request at the sign-in fails, and so does the one 2 seconds later. The third, another 4
  // seconds on, brings the user, and the minute that follows must add no fourth.
  const tries = [2000, 4000]
  const load = vi.fn<() => Promise<void>>(async () => {
    if (load.mock.calls.length <= tries.length) throw new Error('unreachable')
    useAuthStore().user = { id: 1 } as UserInfo
  })
  loadUserBy(load)
  await become(1)
  for (const pauseMs of tries) await vi.advanceTimersByTimeAsync(pauseMs)
  expect(reported).toContain('identify 1')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(load).toHaveBeenCalledTimes(3)
})

it('asks for an unknown user no more often when the home screen is opened again and again', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const load = vi.fn<() => Promise<void>>(() => Promise.reject(new Error('unreachable')))
  loadUserBy(load)
  await become(1)
  for (let times = 0; times < 4; times++) {
    await vi.advanceTimersByTimeAsync(1000)
    returns.value += 1
    await nextTick()
  }
  await vi.advanceTimersByTimeAsync(300_000)
  // The pauses of 2, 4, 8, 16 and 32 seconds are used up after 62 seconds, and from then on each
  // lasts 60. Counted from the last return, the second 300 seconds hold the requests at 302, 362,
  // 422, 482 and 542 seconds, which makes five. A loop left over from an earlier visit would raise
  // that number.
  load.mockClear()
  await vi.advanceTimersByTimeAsync(300_000)
  expect(load).toHaveBeenCalledTimes(5)
})

it('looks for invitations at every return, but not over a running task', async () => {
  const check = vi.fn<() => Promise<void>>(async () => {})
  Object.assign(useEnterpriseInvitationStore(), { checkPendingInvitations: check })
  let isInMeeting = true
  onTestFinished(connectPort(meetingPort, { isInMeeting: () => isInMeeting }))
  await become(1)
  // Once the user has been asked for, the work after the sign-in has begun. Without this wait, the
  // missing call below would prove nothing.
  await vi.waitFor(() => expect(waiting.has(1)).toBe(true))
  expect(check).not.toHaveBeenCalled()
  isInMeeting = false
  await become(2)
  await vi.waitFor(() => expect(check).toHaveBeenCalledOnce())
})

it('asks what is left when the onboarding closes after a sign-in, before which there was no header', async () => {
  const ask = vi.fn<() => Promise<boolean>>(async () => true)
  Object.assign(useUserTimeCreditStore(), { getUserCreditStatistics: ask })
  const onboarding = useOnboardingStore()
  onboarding.shown = 'desktop'
  await become(1)
  expect(ask).not.toHaveBeenCalled()
  // The sign-in alone doesn't ask for the credit. The request comes from the watcher on the
  // onboarding, when nothing is shown any more and an account is there.
  onboarding.close()
  await nextTick()
  expect(ask).toHaveBeenCalledOnce()
})

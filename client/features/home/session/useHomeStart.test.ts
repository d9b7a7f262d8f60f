import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import {
  useAccountContextStore,
  useAuthStore,
  useEnterpriseInvitationStore,
  type UserInfo,
} from '@/core/account'
import { fakeService, ok, tokenOf } from '@/core/http/testing/fakeService'
import { useOnboardingStore } from '@/features/onboarding'
import { useUserTimeCreditStore } from '@/realtime/usage'
import { fakeTask } from '../testing/fakeTask'
import { draw, type Screen } from '../testing/screen'
import { useHomeStart } from './useHomeStart'

const { reported, tell } = vi.hoisted(() => {
  const reported: string[] = []
  const nameOf = (who: unknown) => (typeof who === 'object' ? (who as { id: number }).id : who)
  const tell = (what: string) => async (who?: unknown) => void reported.push(`${what} ${nameOf(who)}`)
  return { reported, tell }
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
  identifyAnalyticsUser: tell('identify'),
  attachOnboardingFunnelUser: tell('onboarding of') as never,
  trackUserSignedUp: tell('signed up:'),
  resetPostHogUser: () => void reported.push('forget'),
}))
vi.mock(import('./distributionChannel'), () => ({
  reportDistributionChannel: ({ userName }) => void (userName && reported.push(`installed for ${userName}`)),
}))

let screen: Screen
/** The service answers who the user is when a test lets it. */
const waiting = new Map<number, () => void>()

beforeEach(async () => {
  reported.length = 0
  fakeService(ok([]))
  vi.spyOn(console, 'log').mockImplementation(() => {})
  screen = await draw({
    setup: () => {
      useHomeStart()
      return () => null
    },
  })
  const auth = useAuthStore()
  const getUserInfo = async (): Promise<UserInfo> => {
    const id = Number(JSON.parse(atob(auth.token!.split('.')[1]!)).id)
    await new Promise<void>((resolve) => waiting.set(id, resolve))
    const user = { id } as UserInfo
    auth.user = user
    return user
  }
  Object.assign(auth, { getUserInfo })
  Object.assign(useAccountContextStore(), { fetchAccountContexts: async () => {} })
  Object.assign(useEnterpriseInvitationStore(), { checkPendingInvitations: async () => {} })
})
afterEach(() => {
  screen.close()
  vi.restoreAllMocks()
})

async function become(id: number | null, isNew = false): Promise<void> {
  const token = id && tokenOf({ id, region: 'global' })
  useAuthStore().syncCredentials({ version: 1, token: token || null, userId: String(id), region: 'global' })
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
  expect(reported.splice(0)).toEqual(['identify 1', 'onboarding of 1', 'signed up: 1', 'installed for 1'])
  await become(2)
  await answer(2)
  expect(reported.splice(0)).toEqual(['forget', 'identify 2', 'onboarding of 2', 'installed for 2'])
  await become(null)
  expect(reported).toEqual(['forget'])
})

it('says nothing about an account whose answer comes after the next has taken over', async () => {
  await become(1)
  await become(2)
  waiting.get(1)?.()
  await answer(2)
  expect(reported).not.toContain('onboarding of 1')
  expect(reported).not.toContain('installed for 1')
})

it('goes on to the workspaces and invitations when the user could not be loaded', async () => {
  const asked: string[] = []
  const ask = (what: string) => async () => void asked.push(what)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  Object.assign(useAuthStore(), { getUserInfo: () => Promise.reject(new Error('unreachable')) })
  Object.assign(useAccountContextStore(), { fetchAccountContexts: ask('workspaces') })
  Object.assign(useEnterpriseInvitationStore(), { checkPendingInvitations: ask('invitations') })
  await become(1)
  await vi.waitFor(() => expect(asked).toEqual(['workspaces', 'invitations']))
})

it('asks what is left when the onboarding closes after a sign-in, before which there was no header', async () => {
  const ask = vi.fn<() => Promise<boolean>>(async () => true)
  Object.assign(useUserTimeCreditStore(), { getUserCreditStatistics: ask })
  const onboarding = useOnboardingStore()
  onboarding.shown = 'desktop'
  await become(1)
  expect(ask).not.toHaveBeenCalled()
  onboarding.close()
  await nextTick()
  expect(ask).toHaveBeenCalledOnce()
})

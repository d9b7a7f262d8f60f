/*
 * Checks when the sign-in dialog opens on a page of the account, and what becomes of a wanted page
 * afterwards. A memory router with a single route drives the real stores through
 * `returnAfterSignIn`, while the onboarding is replaced by a plain object that the cases alter.
 * Each case needs a fresh Pinia before it touches a store, since the stores and the function under
 * test both take the active one.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { tokenOf } from '@/core/http/testing/fakeService'
import { RouteName } from '@/core/routes'
import { useUiStore } from '@/core/ui'
import { readWantedPage, wantPage } from '@/core/wantedPage'
import { toast } from '@/kit/toast'
import { returnAfterSignIn } from './returnAfterSignIn'

/**
 * Hoisted because `vi.mock` runs before the imports, so its factory could not reach an ordinary
 * constant. All cases share this one object.
 */
const onboarding = vi.hoisted(() => ({
  isBusy: false,
  pending: false,
  shown: null as string | null,
  initialize: async (): Promise<void> => undefined,
}))
vi.mock('@/features/onboarding', () => ({ useOnboardingStore: () => onboarding }))

const NOBODY = { version: 1, token: null, userId: null, region: 'global' } as const

/**
 * The hooks go in before the push, so that `afterEach` sees the arrival at the page.
 */
async function openOrganisation(): Promise<void> {
  const page = { render: () => null }
  const routes = [{ path: '/global/organization', name: RouteName.ORGANIZATION, component: page }]
  const router = createRouter({ history: createMemoryHistory(), routes })
  returnAfterSignIn(router)
  await router.push('/global/organization')
}

// `expiredUserId` is what sets the two ends apart: with it the former owner is still known once
// the token is gone, which counts as an expiry. Without it nobody is told or asked anything.
it.each([
  ['the session has ended', { expiredUserId: '7' }, ['Login expired, please login again'], true],
  ['the person has signed out', {}, [], false],
])('says why it asks for a sign-in on a page of the account, when %s', async (_when, end, told, asks) => {
  setActivePinia(createPinia())
  const auth = useAuthStore()
  auth.syncCredentials({ ...NOBODY, token: tokenOf({ id: 7 }), userId: '7' })
  const warning = vi.spyOn(toast, 'warning').mockReset()
  await openOrganisation()
  auth.syncCredentials({ ...NOBODY, ...end })
  expect([warning.mock.calls.flat(), useUiStore().showLoginModal]).toEqual([told, asks])
})

it.each([
  ['gives way to the onboarding', 'desktop', false],
  ['comes where there is no onboarding', null, true],
])(
  'asks a new visitor for a sign-in only once it is known what they see first: it %s',
  async (_, shown, asks) => {
    setActivePinia(createPinia())
    let decide = (): void => undefined
    // Stays open until `decide` is called, so the first expectation falls while the onboarding is
    // still undecided.
    const initialize = (): Promise<void> => new Promise((resolve) => (decide = resolve))
    Object.assign(onboarding, { pending: true, shown: null, initialize })
    await openOrganisation()
    expect(useUiStore().showLoginModal).toBe(false)
    onboarding.shown = shown
    decide()
    // A timer runs after all waiting promise callbacks, so `askForSignIn` has gone on past its
    // `await` by then.
    await new Promise((resolve) => setTimeout(resolve))
    expect(useUiStore().showLoginModal).toBe(asks)
  },
)

it('leaves the workspace alone in a tab that was asleep during the sign-in and shows a page already', async () => {
  setActivePinia(createPinia())
  const auth = useAuthStore()
  auth.syncCredentials({ ...NOBODY, token: tokenOf({ id: 7 }), userId: '7' })
  const account = useAccountContextStore()
  account.switchToEnterprise(9)
  // The wanted page names workspace 5 and the account is in 9, so a wrongly followed page would
  // show as a switch.
  wantPage({ path: '/global/organization', left: { owner: auth.identityKey!, workspace: 5 } })
  await openOrganisation()
  // The page is taken off only after the router is ready. Checking the workspace earlier would
  // pass without proving anything.
  await vi.waitFor(() => expect(readWantedPage()).toBeNull())
  expect(account.currentEnterpriseAccountId).toBe(9)
})

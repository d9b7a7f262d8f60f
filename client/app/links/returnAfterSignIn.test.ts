import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useAuthStore } from '@/core/account'
import { tokenOf } from '@/core/http/testing/fakeService'
import { RouteName } from '@/core/routes'
import { useUiStore } from '@/core/ui'
import { toast } from '@/kit/toast'
import { returnAfterSignIn } from './returnAfterSignIn'

vi.mock('@/features/onboarding', () => ({ useOnboardingStore: () => ({ isBusy: false }) }))

const NOBODY = { version: 1, token: null, userId: null, region: 'global' } as const

it.each([
  ['the session has ended', { expiredUserId: '7' }, ['Login expired, please login again'], true],
  ['the person has signed out', {}, [], false],
])('says why it asks for a sign-in on a page of the account, when %s', async (_when, end, told, asks) => {
  setActivePinia(createPinia())
  const auth = useAuthStore()
  auth.syncCredentials({ ...NOBODY, token: tokenOf({ id: 7 }), userId: '7' })
  const warning = vi.spyOn(toast, 'warning').mockReset()
  const page = { render: () => null }
  const routes = [{ path: '/global/organization', name: RouteName.ORGANIZATION, component: page }]
  const router = createRouter({ history: createMemoryHistory(), routes })
  returnAfterSignIn(router)
  await router.push('/global/organization')
  auth.syncCredentials({ ...NOBODY, ...end })
  expect([warning.mock.calls.flat(), useUiStore().showLoginModal]).toEqual([told, asks])
})

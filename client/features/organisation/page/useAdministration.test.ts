/*
 * Runs the entry to the administration inside a small mounted app, since its checks start in
 * onMounted. The stores are real, while the service and the router are replaced, so the tests see
 * where a visitor is sent and which organisation is shown.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { fakeService, ok, tokenOf } from '@/core/http/testing/fakeService'
import { toast } from '@/kit/toast'
import { EnterpriseMemberRole } from '../membership/membership'
import { useAdministration } from './useAdministration'

const visited: unknown[] = []
// Stands in for the one router method that useAdministration calls, and records the route names it
// was given.
vi.mock(import('vue-router'), async (original) => ({
  ...(await original()),
  useRouter: (() => ({ replace: (to: { name: string }) => visited.push(to.name) })) as never,
}))

// A fresh Pinia for each test, or the sign-in and chosen organisation of one would carry over to
// the next.
beforeEach(() => setActivePinia(createPinia()))
afterEach(() => vi.restoreAllMocks())

it('asks a guest to sign in first', async () => {
  const warning = vi.spyOn(toast, 'warning').mockReturnValue({ close() {} })
  fakeService()
  const app = createApp({ setup: () => void useAdministration(), render: () => null })
  app.mount(document.createElement('div'))
  // The warning is raised before the navigation, so once a route is recorded the toast has been
  // called too.
  await vi.waitUntil(() => visited.length > 0)
  expect([visited, warning.mock.calls]).toEqual([['home'], [['Please login first']]])
  app.unmount()
})

// The numbers are the organisation chosen beforehand, if any, and the one expected to be shown.
it.each([
  ['the first organisation', 'the personal workspace', null, 5],
  ['the organisation that was chosen', 'a workspace whose details are not loaded yet', 6, 6],
  ['the new name', 'an organisation that a colleague has renamed', 6, 6, 'Alder'],
])('shows %s to whoever comes from %s', async (_shown, _from, chosen, shown, formerName?: string) => {
  useAuthStore().syncCredentials({ version: 1, token: tokenOf({ id: 7 }), userId: '7', region: 'global' })
  const account = useAccountContextStore()
  if (chosen) account.switchToEnterprise(chosen)
  const role = EnterpriseMemberRole.ADMIN
  const organisations = [5, 6].map((id) => ({
    contextType: 'enterprise' as const,
    enterpriseAccountId: id,
    enterpriseId: id,
    enterpriseName: 'Birch',
    role,
  }))
  if (formerName) {
    // With its details present the page opens without waiting for the service, still under the
    // former name.
    account.contexts = [{ ...organisations[1]!, enterpriseName: formerName, current: true }]
  }
  const contexts = [{ contextType: 'personal' }, ...organisations]
  // The service calls the personal workspace current in each case, yet an organisation that was
  // already chosen must stay.
  fakeService(ok({ currentContextType: 'personal', hasEnterpriseAccount: true, contexts }))
  let administration!: ReturnType<typeof useAdministration>
  const app = createApp({
    setup: () => void (administration = useAdministration()),
    render: () => null,
  })
  app.mount(document.createElement('div'))
  await vi.waitUntil(() => administration.pageReady.value)
  expect(administration.enterpriseId.value).toBe(shown)
  // Polls because the renamed organisation gets its new name from a request that pageReady doesn't
  // wait for.
  await expect.poll(() => administration.enterpriseName.value).toBe('Birch')
  app.unmount()
})

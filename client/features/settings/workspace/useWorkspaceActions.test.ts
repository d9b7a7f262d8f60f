/*
 * Runs useWorkspaceActions on the real account store, with the organisation feature and the toasts
 * mocked, to check that choosing the current workspace does nothing and that managing another one
 * switches to it first.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { type AccountContext, useAccountContextStore } from '@/core/account'
import { toast } from '@/kit/toast'
import { useWorkspaceActions } from './useWorkspaceActions'

vi.mock('@/features/organisation', () => ({ enterpriseApi: {}, refuseWhileBusy: () => false }))
vi.mock('@/kit/toast', () => ({ toast: { success: vi.fn() } }))

it('knows the current workspace by its id in either form, and enters another one to manage it without a word', () => {
  setActivePinia(createPinia())
  const account = useAccountContextStore()
  const manage = vi.fn()
  const actions = useWorkspaceActions({ create: vi.fn(), manage })
  const entryOf = (enterpriseAccountId: number) => ({ enterpriseAccountId, role: 1 }) as AccountContext
  // The store gets text, the entry below a number. Taken for different workspaces, they would make
  // select close the list.
  account.switchToEnterprise('501')
  actions.isOpen.value = true
  actions.select(entryOf(501))
  expect(actions.isOpen.value).toBe(true)

  actions.manage(entryOf(502))
  expect([account.currentEnterpriseAccountId, manage.mock.lastCall?.[0].enterpriseAccountId]).toEqual([
    502, 502,
  ])
  expect(toast.success).not.toHaveBeenCalled()
})

import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { fakeService } from '@/core/http/testing/fakeService'
import { toast } from '@/kit/toast'
import { useAdministration } from './useAdministration'

const visited: unknown[] = []
vi.mock(import('vue-router'), async (original) => ({
  ...(await original()),
  useRouter: (() => ({ replace: (to: { name: string }) => visited.push(to.name) })) as never,
}))

beforeEach(() => setActivePinia(createPinia()))
afterEach(() => vi.restoreAllMocks())

it('asks a guest to sign in first', async () => {
  const warning = vi.spyOn(toast, 'warning').mockReturnValue({ close() {} })
  fakeService()
  const app = createApp({ setup: () => void useAdministration(), render: () => null })
  app.mount(document.createElement('div'))
  await vi.waitUntil(() => visited.length > 0)
  expect([visited, warning.mock.calls]).toEqual([['home'], [['Please login first']]])
  app.unmount()
})

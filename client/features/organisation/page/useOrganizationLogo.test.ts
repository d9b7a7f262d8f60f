/*
 * Checks that a logo which couldn't be fetched while offline appears after the browser reports a
 * connection, without a new caller asking for it.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { fakeService, ok } from '@/core/http/testing/fakeService'
import { enterpriseApi } from '../enterpriseApi'
import { useOrganizationLogo } from './useOrganizationLogo'

it('has the logo once the service can be reached', async () => {
  setActivePinia(createPinia())
  fakeService(ok({}))
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The first request fails and later ones succeed, so a logo can only come from a second attempt.
  vi.spyOn(enterpriseApi, 'getEnterpriseInfo')
    .mockRejectedValueOnce(new Error('offline'))
    .mockResolvedValue({ logoUrl: 'https://pictures.example/logo' } as never)
  // Gives the composable a scope to live in outside a component; stopping it ends its effects.
  const scope = effectScope()
  onTestFinished(() => {
    scope.stop()
    vi.restoreAllMocks()
  })
  const logo = scope.run(() => useOrganizationLogo(() => 7))!
  // Lets the failed request settle before null is checked.
  await new Promise((resolve) => setTimeout(resolve))
  expect(logo.value).toBeNull()
  window.dispatchEvent(new Event('online'))
  await vi.waitFor(() => expect(logo.value).toBe('https://pictures.example/logo'))
})

/*
 * Checks the lighter look from two sides: the count behind isOnboardingLightActive, and the flag
 * handed down through the component tree. The first test drives the count with bare effect scopes;
 * the second mounts two small components and reads the toasts that reach a mocked port. The count
 * belongs to the module, so scopes left running would carry over into later tests.
 */
import { createApp, defineComponent, effectScope, h, ref } from 'vue'
import { expect, it, vi } from 'vitest'
import { connectPort } from '@/core/port'
import {
  createOnboardingLightMessage,
  isOnboardingLightActive,
  provideOnboardingLight,
  trackOnboardingLightScope,
  useOnboardingLightClass,
  useOnboardingLightMessage,
} from './onboardingLight'
import { accountPort } from './ports'

it('is active while any screen with the lighter look is there', () => {
  const first = ref(true)
  const scopes = [effectScope(), effectScope()]
  scopes[0]?.run(() => trackOnboardingLightScope(first))
  scopes[1]?.run(() => trackOnboardingLightScope(() => true))
  first.value = false
  expect(isOnboardingLightActive.value).toBe(true)
  scopes[1]?.stop()
  expect(isOnboardingLightActive.value).toBe(false)
  // Counted again, back to 1, so that stopping the scope has something to give back.
  first.value = true
  scopes[0]?.stop()
  expect(isOnboardingLightActive.value).toBe(false)
})

it('marks the toasts below the screen that hands it down', () => {
  const toast = vi.fn<typeof accountPort.toast>()
  connectPort(accountPort, { toast })
  let lightClass = ''
  const Inner = defineComponent(() => {
    useOnboardingLightMessage().info({ message: 'in', customClass: 'own' })
    lightClass = useOnboardingLightClass().value
    return () => null
  })
  const Screen = defineComponent(() => {
    provideOnboardingLight()
    return () => h(Inner)
  })
  createApp(Screen).mount(document.createElement('div'))
  // Called outside any component with a fixed flag, so nothing is injected.
  createOnboardingLightMessage(false).error('out')
  expect(lightClass).toBe('onboarding-light')
  expect(toast.mock.calls).toEqual([
    ['info', { message: 'in', customClass: 'own onboarding-light' }],
    ['error', { message: 'out' }],
  ])
})

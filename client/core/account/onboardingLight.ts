/** A lighter look for toasts and loading masks that appear over the onboarding screens. */
import {
  computed,
  type ComputedRef,
  inject,
  type InjectionKey,
  type MaybeRefOrGetter,
  onScopeDispose,
  provide,
  ref,
  toValue,
  watch,
} from 'vue'
import { accountPort, type ToastRecord, type ToastType } from './ports'

const ONBOARDING_LIGHT_CLASS = 'onboarding-light'
const flagKey: InjectionKey<ComputedRef<boolean>> = Symbol('onboarding-light')

const activeScopes = ref(0)

/** True while any screen with the lighter look is open. */
export const isOnboardingLightActive = computed(() => activeScopes.value > 0)

/** Counts the caller as such a screen while its flag is true and it is there. */
export function trackOnboardingLightScope(flag: MaybeRefOrGetter<boolean>): void {
  let isCounted = false
  const count = (isOn: boolean): void => {
    if (isOn === isCounted) return
    isCounted = isOn
    activeScopes.value += isOn ? 1 : -1
  }
  watch(() => toValue(flag), count, { immediate: true, flush: 'sync' })
  onScopeDispose(() => count(false))
}

/** Hands the flag down to everything rendered inside the caller. */
export function provideOnboardingLight(flag: MaybeRefOrGetter<boolean> = true): ComputedRef<boolean> {
  const isLight = computed(() => toValue(flag))
  provide(flagKey, isLight)
  return isLight
}

export const injectOnboardingLight = (): ComputedRef<boolean> =>
  inject(flagKey, () => computed(() => false), true)

export function useOnboardingLightClass(): ComputedRef<string> {
  const isLight = injectOnboardingLight()
  return computed(() => (isLight.value ? ONBOARDING_LIGHT_CLASS : ''))
}

export type OnboardingLightMessage = Record<ToastType, (content: string | ToastRecord) => void>

export function createOnboardingLightMessage(flag: MaybeRefOrGetter<boolean>): OnboardingLightMessage {
  const show = (type: ToastType) => (content: string | ToastRecord) => {
    const toast = typeof content === 'string' ? { message: content } : content
    const customClass = [toast.customClass, toValue(flag) && ONBOARDING_LIGHT_CLASS].filter(Boolean).join(' ')
    accountPort.toast(type, customClass ? { ...toast, customClass } : toast)
  }
  return { success: show('success'), warning: show('warning'), info: show('info'), error: show('error') }
}

export const useOnboardingLightMessage = (
  flag: MaybeRefOrGetter<boolean> = injectOnboardingLight(),
): OnboardingLightMessage => createOnboardingLightMessage(flag)

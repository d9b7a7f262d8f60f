/**
 * The page of the floating subtitle window. It runs none of the start-up: a second client would open the
 * microphone, renew the sign-in and report to analytics beside the first.
 */
import { createApp } from 'vue'
import { MacPipWindow } from '@/features/floating'
import { getCurrentLocale } from '@/locales'

export function mountFloatingPage(): void {
  document.documentElement.lang = getCurrentLocale()
  document.getElementById('app-loading')?.remove()
  createApp(MacPipWindow).mount('#app')
}

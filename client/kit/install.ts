/** Gives the core its toasts and its loading cover. */
import { ElLoading } from 'element-plus/es/components/loading/index.mjs'
import 'element-plus/es/components/loading/style/css'
import { accountPort, createOnboardingLightMessage } from '@/core/account'
import { loadingPort, toastPort } from '@/core/http'
import { connectPort } from '@/core/port'
import { toast } from './toasts/toast'

export function installKit(): void {
  connectPort(accountPort, { toast: (type, content) => void toast[type](content) })
  connectPort(toastPort, {
    error: (message, { onboardingLight }) =>
      void createOnboardingLightMessage(onboardingLight).error(message),
  })
  connectPort(loadingPort, {
    open: ({ onboardingLight, ...settings }) =>
      ElLoading.service({ ...settings, customClass: onboardingLight ? 'onboarding-light' : '' }),
  })
}

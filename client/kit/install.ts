/** Gives the core its toasts and its loading cover, and every page the dialogs of customer service. */
import { ElLoading } from 'element-plus/es/components/loading/index.mjs'
import 'element-plus/es/components/loading/style/css'
import { accountPort, createOnboardingLightMessage } from '@/core/account'
import { loadingPort, toastPort } from '@/core/http'
import { connectPort } from '@/core/port'
import { useUiStore } from '@/core/ui'
import { addGlobalDialog } from './dialog/globalDialogs'
import { toast } from './toast'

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
  addGlobalDialog({
    name: 'SupportDialog',
    isWanted: () => useUiStore().showHelpModal,
    load: () => import('./support/SupportDialog.vue'),
  })
  addGlobalDialog({
    name: 'InvoiceDialog',
    isWanted: () => useUiStore().showInvoiceModal,
    load: () => import('./support/InvoiceDialog.vue'),
  })
}

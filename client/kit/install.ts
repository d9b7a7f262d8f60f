/** Gives the core its toasts and its loading cover, and every page the dialogs of customer service. */
import { watch } from 'vue'
import { accountPort, createOnboardingLightMessage } from '@/core/account'
import { isServiceLost, loadingPort, toastPort } from '@/core/http'
import { connectPort } from '@/core/port'
import { t } from '@/locales'
import { addGlobalDialog } from './dialog/globalDialogs'
import { tellOutageOnce, tellUnlessWorded, toast } from './toast'

/** What has been told within this time was about the same outage. */
const LOST_WITHIN_MS = 10_000

export function installKit(): void {
  // Asked only while somebody waits in vain, so they learn why, and once for an outage.
  watch(isServiceLost, (isLost) => {
    const since = performance.now() - LOST_WITHIN_MS
    if (isLost) tellOutageOnce(since, () => toast.error(t('utils.request.networkError')))
  })
  connectPort(accountPort, { toast: (type, content) => void toast[type](content) })
  connectPort(toastPort, {
    // A page that loads through many calls would otherwise report one outage as many times.
    error(message, { onboardingLight, isGeneral, unansweredSince }) {
      const tell = (): void =>
        createOnboardingLightMessage(onboardingLight).error({ message, grouping: true })
      if (unansweredSince !== undefined) tellOutageOnce(unansweredSince, tell)
      else if (isGeneral) tellUnlessWorded(tell)
      else tell()
    },
  })
  connectPort(loadingPort, {
    // Few calls ask for the mask, so its script comes with the first of them.
    open(settings) {
      let isWanted = true
      let mask: { close(): void } | undefined
      import('./loadingMask').then(
        ({ openLoadingMask }) => (mask = isWanted ? openLoadingMask(settings) : undefined),
        (error: unknown) => console.warn('[kit] The loading mask could not be loaded:', error),
      )
      return {
        close() {
          isWanted = false
          mask?.close()
        },
      }
    },
  })
  addGlobalDialog({
    name: 'SupportDialog',
    flags: ['showHelpModal'],
    load: () => import('./support/SupportDialog.vue'),
  })
  addGlobalDialog({
    name: 'InvoiceDialog',
    flags: ['showInvoiceModal'],
    load: () => import('./support/InvoiceDialog.vue'),
  })
}

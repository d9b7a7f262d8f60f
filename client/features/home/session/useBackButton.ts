import { onScopeDispose } from 'vue'
import { toast } from '@/kit/toast'
import { PHONE_PLUGIN, type PhoneListenerHandle, phonePlugin } from '@/core/platform'
import { t } from '@/locales'
import { settingsPort } from '../ports'

const SECOND_PRESS_MS = 2000

interface BackButtonPlugin {
  addListener(
    event: 'backButton',
    listener: (press: { canGoBack?: boolean }) => void,
  ): Promise<PhoneListenerHandle>
  exitApp(): Promise<void>
}

/** The phone's own back button: one step back, and where there is none, out of the app by a second press. */
export function useBackButton(): void {
  const app = phonePlugin<BackButtonPlugin>(PHONE_PLUGIN.app)
  if (!app) return
  let isLeaving = false
  let timer: ReturnType<typeof setTimeout> | undefined

  function onPress({ canGoBack }: { canGoBack?: boolean }): void {
    // The sign that something is on its way.
    const sign = document.querySelector('dialog[open]')
    if (sign) return void sign.dispatchEvent(new Event('cancel'))
    if (settingsPort.back()) return
    if (canGoBack || history.length > 1) return history.back()
    if (isLeaving) return void app?.exitApp()
    isLeaving = true
    toast.info(t('common.pressAgainToExit'))
    clearTimeout(timer)
    timer = setTimeout(() => (isLeaving = false), SECOND_PRESS_MS)
  }

  const listening = app.addListener('backButton', onPress)
  listening.catch((error: unknown) => console.warn('[HomePage] the back button is not heard:', error))
  onScopeDispose(() => {
    clearTimeout(timer)
    listening.then(
      (handle) => handle.remove(),
      () => undefined, // it was never heard
    )
  })
}

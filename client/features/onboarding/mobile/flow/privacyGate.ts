/** Android stores other than Google's demand consent to the privacy policy before anything else is done. */
import { nextTick, onScopeDispose } from 'vue'
import { getAppPlatform, hasPrivacyConsent, isAndroidApp, isHarnessMode } from '@/core/platform'
import { useUiStore } from '@/core/ui'
import { useVersionStore } from '@/core/versions'

export async function loadVersionInfo(): Promise<void> {
  try {
    await useVersionStore().initVersionInfo()
  } catch (error) {
    console.warn('[MobileOnboarding] the version information did not load:', error)
  }
}

export function usePrivacyGate() {
  const ui = useUiStore()
  let settle: ((hasAgreed: boolean) => void) | undefined

  async function passes(): Promise<boolean> {
    if (isHarnessMode() || !isAndroidApp() || hasPrivacyConsent()) return true
    await loadVersionInfo()
    if (getAppPlatform() === 'google') return true
    if (settle) return false
    ui.showBootPrivacyModal = true
    return new Promise((resolve) => (settle = resolve))
  }

  /** The dialog closes first, so that the next one doesn't open under it. */
  async function answer(hasAgreed: boolean): Promise<void> {
    await nextTick()
    settle?.(hasAgreed)
    settle = undefined
  }
  onScopeDispose(() => settle?.(false))

  return { passes, answer }
}

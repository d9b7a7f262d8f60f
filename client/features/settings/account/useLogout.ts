/*
 * Holds the state of the sign-out question and carries the sign-out through. Asking opens the
 * question unless a call is busy, and confirming calls the auth store. Only a sign-out that leaves
 * no token reaches finish, which closes everything and reports the result.
 */
import { ref } from 'vue'
import { toast } from '@/kit/toast'
import { useAuthStore } from '@/core/account'
import { useUiStore } from '@/core/ui'
import { usePhoneModeStore } from '@/features/call'
import { t } from '@/locales'

/** Asks before it signs out. After a failure the question stays, so that it can be tried again. */
export function useLogout(close: () => void) {
  const auth = useAuthStore()
  const ui = useUiStore()
  const isConfirming = ref(false)
  const isLoggingOut = ref(false)

  function askLogout(): void {
    if (!usePhoneModeStore().blockIfCallBusy()) isConfirming.value = true
  }
  function cancelLogout(): void {
    if (!isLoggingOut.value) isConfirming.value = false
  }

  function finish(): void {
    ui.showUserProfileModal = false
    close()
    isConfirming.value = false
    if (auth.logoutRevocationUnconfirmed) {
      toast.warning(t('settingsSecurity.logoutUnconfirmed'))
      ui.showLoginModal = true
    } else toast.success(t('auth.logoutSuccess'))
  }

  async function confirmLogout(): Promise<void> {
    // Set before the first await, the flag turns a second press away and keeps cancelLogout from
    // closing the question meanwhile.
    if (isLoggingOut.value) return
    isLoggingOut.value = true
    try {
      await auth.logout('user_manual')
      // A resolved call is not enough: while a token remains, finish is skipped and the question
      // stays open.
      if (auth.token) toast.error(t('settingsSecurity.requestFailed'))
      else finish()
    } catch (error) {
      console.warn('[UserSettings] signing out failed:', error)
      toast.error(t('settingsSecurity.requestFailed'))
    } finally {
      isLoggingOut.value = false
    }
  }

  return { isConfirming, isLoggingOut, askLogout, cancelLogout, confirmLogout }
}

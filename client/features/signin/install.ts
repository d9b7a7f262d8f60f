import { useAuthStore } from '@/core/account'
import { useUiStore } from '@/core/ui'
import { addGlobalDialog } from '@/kit/dialog/globalDialogs'

export function installSignIn(): void {
  addGlobalDialog({
    name: 'signIn',
    // A guest will want it, so it is fetched before the click.
    isWanted() {
      const ui = useUiStore()
      return !useAuthStore().isAuthenticated || ui.showLoginModal || ui.showSwitchRegionConfirm
    },
    load: () => import('./LoginDialog.vue'),
  })
}

import { useAuthStore } from '@/core/account'
import { addPage, RouteName } from '@/core/routes'
import { useUiStore } from '@/core/ui'
import { addGlobalDialog } from '@/kit/dialog/globalDialogs'
import { useOnboardingStore } from '@/features/onboarding'

export function installSignIn(): void {
  addPage({ name: RouteName.WX_LOGIN, path: 'wxlogin', load: () => import('./wechat/WxLoginPage.vue') })
  addGlobalDialog({
    name: 'signIn',
    // A guest will want it, so it is fetched before the click.
    isWanted() {
      const ui = useUiStore()
      const isLikely = !useAuthStore().isAuthenticated && !useOnboardingStore().isOpening
      return isLikely || ui.showLoginModal || ui.showSwitchRegionConfirm
    },
    load: () => import('./LoginDialog.vue'),
    props: () => useOnboardingStore().loginDialogProps,
    // WeChat's callback answers the device limit with a view of its own.
    pages: Object.values(RouteName).filter((name) => name !== RouteName.WX_LOGIN),
  })
}

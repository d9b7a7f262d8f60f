import { useAuthStore } from '@/core/account'
import { addPage, RouteName } from '@/core/routes'
import { addGlobalDialog } from '@/kit/dialog/globalDialogs'
import { useOnboardingStore } from '@/features/onboarding'

export function installSignIn(): void {
  addPage({ name: RouteName.WX_LOGIN, path: 'wxlogin', load: () => import('./wechat/WxLoginPage.vue') })
  addGlobalDialog({
    name: 'signIn',
    // A guest will want it, so it is fetched before the click.
    isWanted: () => !useAuthStore().isAuthenticated && !useOnboardingStore().isOpening,
    flags: ['showLoginModal', 'showSwitchRegionConfirm'],
    load: () => import('./LoginDialog.vue'),
    props: () => useOnboardingStore().loginDialogProps,
    // WeChat's callback answers the device limit with a view of its own.
    pages: Object.values(RouteName).filter((name) => name !== RouteName.WX_LOGIN),
  })
}

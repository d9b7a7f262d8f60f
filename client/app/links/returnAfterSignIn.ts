import { watch } from 'vue'
import type { RouteLocationNormalized, Router } from 'vue-router'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { getCurrentRegion } from '@/core/region'
import { isAccountPage, RouteName } from '@/core/routes'
import { useUiStore } from '@/core/ui'
import { describedContent, readWantedPage, regionBoundTo, takeWantedPage, wantPage } from '@/core/wantedPage'
import { useOnboardingStore } from '@/features/onboarding'
import { toast } from '@/kit/toast'
import { t } from '@/locales'

const needsSignIn = ({ name }: RouteLocationNormalized): boolean =>
  isAccountPage(name) && name !== RouteName.HOME

/** Asks for a sign-in where a page needs one, and leads from there to that page. */
export function returnAfterSignIn(router: Router): void {
  const auth = useAuthStore()
  const account = useAccountContextStore()
  const ui = useUiStore()
  const onboarding = useOnboardingStore()

  // Some of these pages go home by themselves, and take what they were opened for out of their address before.
  router.afterEach((to, from, failure) => {
    if (failure || auth.isAuthenticated || !needsSignIn(to) || to.path === from.path) return
    if (readWantedPage()?.path !== to.fullPath) wantPage({ path: to.fullPath, left: null })
    ui.showLoginModal = true
  })

  watch(
    () => auth.identityKey,
    (identity, owner) => {
      const page = router.currentRoute.value
      const hasExpired = identity === null && owner !== null && auth.ownerKey === owner
      if (!hasExpired || !needsSignIn(page)) return
      const query = { ...page.query, ...describedContent() }
      const { fullPath: path } = router.resolve({ path: page.path, query })
      wantPage({ path, left: { owner, workspace: account.currentEnterpriseAccountId } })
      // Not every call that learns of it may show a notice.
      toast.warning(t('utils.request.loginExpired'))
      ui.showLoginModal = true
    },
    { flush: 'sync' },
  )

  function goOn(identity: string): void {
    const wanted = takeWantedPage()
    if (!wanted || (wanted.left && wanted.left.owner !== identity)) return
    const workspace = wanted.left?.workspace
    if (workspace != null) account.switchToEnterprise(workspace, { force: true })
    if (router.currentRoute.value.name !== RouteName.HOME) return
    const region = getCurrentRegion()
    if ((regionBoundTo(wanted.path) ?? region) === region) {
      void router.push(wanted.path.replace(/^\/\w+/, `/${region}`))
    } else Object.assign(ui, { showSwitchRegionConfirm: true, switchRegionPath: wanted.path })
  }
  watch(
    () => (onboarding.isBusy ? null : auth.identityKey),
    (identity) => identity && goOn(identity),
  )
}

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
/** Nobody sees these signed out: they go home by themselves. */
const leadsHome = ({ name }: RouteLocationNormalized): boolean =>
  name === RouteName.TRANS_TASK || name === RouteName.ORGANIZATION

function readLoadType(): NavigationTimingType | undefined {
  const [load] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  return load?.type
}

/** Asks for a sign-in where a page needs one, and leads from there to that page. */
export function returnAfterSignIn(router: Router): void {
  const auth = useAuthStore()
  const account = useAccountContextStore()
  const ui = useUiStore()
  const onboarding = useOnboardingStore()

  async function askForSignIn(page: RouteLocationNormalized): Promise<void> {
    // At home a new visitor may meet the onboarding. It would cover the question, and has a sign-in of its own.
    if (onboarding.pending && leadsHome(page)) await onboarding.initialize()
    if (!onboarding.shown && !auth.isAuthenticated) ui.showLoginModal = true
  }

  // A page that somebody goes back to is no link: it may be from before another person's sign-out.
  let isGoingBack = readLoadType() === 'back_forward'
  router.options.history.listen(() => (isGoingBack = true))

  // Who is sent home finds nothing in the address any more of what they came for.
  router.afterEach((to, from, failure) => {
    const isLink = !isGoingBack
    isGoingBack = false
    if (failure || auth.isAuthenticated || !needsSignIn(to) || to.path === from.path) return
    if (isLink && readWantedPage()?.path !== to.fullPath) wantPage({ path: to.fullPath, left: null })
    void askForSignIn(to)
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
  // Somebody may have signed in in another window while this one was asleep, or before it was reloaded.
  void router.isReady().then(() => {
    if (onboarding.isBusy || !auth.identityKey) return
    const isAtHome = router.currentRoute.value.name === RouteName.HOME
    if (isAtHome && readLoadType() !== 'navigate') goOn(auth.identityKey)
    // Whoever has gone somewhere themselves since is where they want to be, and in which workspace.
    else takeWantedPage()
  })
}

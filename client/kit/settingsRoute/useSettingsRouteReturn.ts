/*
 * Leads a page out to the region's root path and sets the profile modal's flag by whether the way
 * goes to the settings. `leave` asks `mayLeave`, prepares the transition, replaces the route and
 * then ends what it began; the edge swipe takes the same path as Back. `navigating` ties the parts
 * together: it blocks a second departure and tells the route guard whose transition is running.
 */
import { computed, nextTick, readonly, type Ref, ref, watch } from 'vue'
import { onBeforeRouteLeave, useRoute, useRouter } from 'vue-router'
import { isApp } from '@/core/platform'
import { getCurrentRegion } from '@/core/region'
import { RouteName } from '@/core/routes'
import { useUiStore } from '@/core/ui'
import { duoHingeOpen } from '../duo/layout'
import { hasOpenOverlay } from '../window/overlays'
import { useWindowSize } from '../window/useWindowSize'
import { isFromSettings } from './navigation'
import { clearRecordsReturnState, markRecordsUnfoldedReturn } from './returnState'
import {
  beginRouteTransition,
  cancelRouteTransitions,
  createRouteTransition,
  finishForwardRouteTransition,
  type RouteTransition,
} from './transitions'
import { useEdgeSwipeBack } from './useEdgeSwipeBack'

const isCovered = (): boolean =>
  hasOpenOverlay.value ||
  [...document.querySelectorAll('[role=dialog], .el-overlay')].some((one) => one.getClientRects().length > 0)

/**
 * A page's side of the way from the settings panel and back. `leave(true)` is Back, `leave()` is Close.
 * `mayLeave` is asked before the page's copy covers the window.
 */
export function useSettingsRouteReturn(
  root: Readonly<Ref<HTMLElement | null | undefined>>,
  mayLeave?: () => Promise<boolean>,
) {
  const route = useRoute()
  const router = useRouter()
  const ui = useUiStore()
  const { isMediumWidth } = useWindowSize()
  const wide = computed(() => !isMediumWidth.value)
  const navigating = ref(false)

  /** Answers the transition that this page must finish itself; the settings panel finishes the other. */
  function beginLeaving(isBack: boolean, toSettings: boolean): RouteTransition | undefined {
    const fades = wide.value && !isApp()
    if (!toSettings) return createRouteTransition(root.value, 'close', fades)
    const isUnfolded = route.name === RouteName.TRANS_TASK && duoHingeOpen.value
    if (isUnfolded) markRecordsUnfoldedReturn()
    beginRouteTransition(root.value, fades, isBack ? 'back' : 'close', isUnfolded)
    return undefined
  }

  async function leave(isBack = false): Promise<void> {
    // Read after the wait, because two presses may both be waiting for `mayLeave`; the later one
    // then finds the first still navigating and stops.
    if ((mayLeave && !(await mayLeave())) || navigating.value) return
    navigating.value = true
    try {
      const fromSettings = isFromSettings(route.query)
      // The organisation page leads to the settings even by Close; other pages do so only by Back,
      // and only if they were opened from there.
      const toSettings = route.name === RouteName.ORGANIZATION || (isBack && fromSettings)
      if (!toSettings || !fromSettings) clearRecordsReturnState()
      const closing = beginLeaving(isBack, toSettings)
      // The router resolves with a failure, rather than throwing, when a guard stops the
      // navigation.
      if (await router.replace(`/${getCurrentRegion()}`)) return cancelRouteTransitions()
      ui.showUserProfileModal = toSettings
      // Lets Vue draw the changed state before the closing transition ends.
      await nextTick()
      closing?.finish()
    } catch (error) {
      cancelRouteTransitions()
      throw error
    } finally {
      navigating.value = false
    }
  }

  let hasArrived = false
  watch(
    root,
    (page) => {
      if (!page || hasArrived) return
      // Once only: a root element that is replaced later is no new arrival.
      hasArrived = true
      finishForwardRouteTransition(page)
    },
    { immediate: true, flush: 'post' },
  )
  onBeforeRouteLeave(() => {
    if (!navigating.value) cancelRouteTransitions()
  })
  useEdgeSwipeBack(
    root,
    () => (isApp() || !wide.value) && !navigating.value && !isCovered(),
    () => void leave(true),
  )
  return { wide, navigating: readonly(navigating), leave }
}

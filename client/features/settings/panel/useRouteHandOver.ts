/*
 * Hands the settings panel over to another route and restores it when it opens again. The router
 * guard saves the section, the scroll offsets and the height of the recent records, then begins
 * the transition. The next opening takes that state, starts the section and sets an awaited
 * offset. An observer scrolls towards that offset as the content grows, and the transition
 * finishes once it can be reached or the user touches the content first.
 */
import { useEventListener } from '@vueuse/core'
import { onScopeDispose, type Ref, ref, watch } from 'vue'
import { type RouteLocationNormalized, useRouter } from 'vue-router'
import { duoHingeOpen } from '@/kit'
import {
  beginForwardRouteTransition,
  cancelRouteTransitions,
  cancelSettingsRouteOpen,
  finishRouteTransition,
  hasPendingRouteTransition,
  isFromSettings,
  type RecordsReturnState,
  saveRecordsReturnState,
  takeRecordsReturnState,
} from '@/kit/settingsRoute'
import { RouteName } from '@/core/routes'
import type { SettingsPage } from './sections'
import type { SettingsPageNavigation } from './useSettingsPageNavigation'

interface HandOverOptions {
  isOpen: Readonly<Ref<boolean>>
  wide: Readonly<Ref<boolean>>
  /** Pages fade into each other on a computer, and slide elsewhere. */
  isDesktop: Readonly<Ref<boolean>>
  panel: Readonly<Ref<HTMLElement | null>>
  content: Readonly<Ref<HTMLElement | null>>
  navigation: SettingsPageNavigation
  rememberOffset(offset: number): void
}

/** Leaving the panel for a page of its own, such as the records, and finding it again as it was left. */
export function useRouteHandOver(options: HandOverOptions) {
  const { isOpen, wide, isDesktop, panel, content, navigation } = options
  const router = useRouter()
  const isRestoring = ref(false)
  const recordsHeight = ref(0)
  /** The offset that the page is not yet tall enough for. */
  const awaitedOffset = ref<number | null>(null)

  function leaveFor(to: RouteLocationNormalized): void {
    const records = panel.value?.querySelector<HTMLElement>('[data-recent-records]')
    saveRecordsReturnState(navigation.section.value, navigation.readOffsets(), records?.offsetHeight)
    const waitsForPage = to.name === RouteName.TRANS_TASK && duoHingeOpen.value
    beginForwardRouteTransition(panel.value, isDesktop.value, waitsForPage)
  }

  function firstPage(saved: RecordsReturnState | undefined): SettingsPage | null {
    if (!saved) return wide.value ? 'account' : null
    // Only this panel saves the state, so the page is one of its own.
    return saved.page === 'overview' ? null : (saved.page as SettingsPage)
  }

  function onOpened(): void {
    const saved = takeRecordsReturnState()
    // A pending transition counts as restoring even when nothing was saved. The awaited offset is
    // then 0, which any drawn content satisfies, so the transition still gets finished.
    isRestoring.value = saved !== undefined || hasPendingRouteTransition()
    recordsHeight.value = saved?.recordsHeight ?? 0
    // Without saved positions `startAt` begins with an empty map, so offsets from an earlier
    // opening don't return.
    navigation.startAt(firstPage(saved), saved?.positions)
    awaitedOffset.value = isRestoring.value ? (saved?.positions.get(saved.page) ?? 0) : null
  }

  function onClosed(): void {
    awaitedOffset.value = null
    cancelSettingsRouteOpen()
  }

  function stopWaiting(): void {
    // Both the observer and the user's input end up here, and the transition must be finished only
    // once.
    if (awaitedOffset.value === null) return
    awaitedOffset.value = null
    finishRouteTransition(panel.value)
  }

  function scrollBack(scroller: HTMLElement, offset: number): void {
    // The dialog is drawn hidden at first.
    if (scroller.clientHeight === 0) return
    // The browser clamps the offset while the content is short, so it is set again at each growth.
    // For an offset of 400 in a box 600 high, content of 900 allows only 300 and the wait goes on
    // until 1000.
    scroller.scrollTop = offset
    options.rememberOffset(offset)
    if (scroller.scrollHeight - scroller.clientHeight >= Math.floor(offset)) stopWaiting()
  }

  watch(isOpen, (open) => (open ? onOpened() : onClosed()))
  watch([content, awaitedOffset], ([scroller, offset], _former, onCleanup) => {
    if (offset === null || !scroller?.firstElementChild) return
    const observer = new ResizeObserver(() => scrollBack(scroller, offset))
    // The child is observed because the scroller's own box keeps its size while its content grows.
    observer.observe(scroller.firstElementChild)
    onCleanup(() => observer.disconnect())
  })
  useEventListener(content, ['wheel', 'touchstart', 'pointerdown', 'keydown'], stopWaiting, { passive: true })

  onScopeDispose(
    router.beforeEach((to, from) => {
      // Comparing names leaves out navigations that only change the query or parameters of the
      // same route.
      if (isOpen.value && to.name !== from.name && isFromSettings(to.query)) leaveFor(to)
    }),
  )
  // The guard has already begun the transition when a navigation is aborted, so it has to be
  // called off here.
  onScopeDispose(router.afterEach((_to, _from, failure) => failure && cancelRouteTransitions()))

  return { isRestoring, recordsHeight }
}

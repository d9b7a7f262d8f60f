/*
 * Derives the sidebar's form from the window and holds whether the drawer is open. Opening and
 * closing each move the focus, and a change of form closes an open drawer.
 */
import { computed, nextTick, type Ref, ref, watch } from 'vue'
import { useWindowSize } from '@/kit'

export type SidebarLayout = 'drawer' | 'rail' | 'full'

export const DRAWER_BELOW_PX = 768

/** The sidebar's form for the window's width, and the focus as the drawer comes and goes. */
export function useSidebarLayout(root: Readonly<Ref<HTMLElement | null>>) {
  const { width, isMediumWidth } = useWindowSize()
  const layout = computed<SidebarLayout>(() => {
    if (width.value < DRAWER_BELOW_PX) return 'drawer'
    return isMediumWidth.value ? 'rail' : 'full'
  })
  const drawerOpen = ref(false)

  async function focusOnceDrawn(selector: string): Promise<void> {
    // Vue draws the changed state only after this tick; before it, the element sought may not
    // exist yet.
    await nextTick()
    root.value?.querySelector<HTMLElement>(selector)?.focus({ preventScroll: true })
  }

  function openDrawer(): void {
    drawerOpen.value = true
    void focusOnceDrawn('[data-org-tab][aria-current]')
  }

  function closeDrawer(): void {
    // The watcher below calls this on each change of form; without the guard, the focus would jump
    // although no drawer was open.
    if (!drawerOpen.value) return
    drawerOpen.value = false
    void focusOnceDrawn('.org-drawer-trigger')
  }

  watch(layout, closeDrawer)
  return { layout, drawerOpen, openDrawer, closeDrawer, focusOnceDrawn }
}

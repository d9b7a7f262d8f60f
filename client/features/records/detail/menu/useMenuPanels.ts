/** How the More menu is laid out while it is open, and which of its panels shows. */
import { useEventListener } from '@vueuse/core'
import { computed, nextTick, type Ref, ref, shallowRef, useId, watch } from 'vue'
import { shouldUseTaskMobileMode } from '@/core/platform'
import { prefersReducedMotion } from '@/kit'
import { type MenuAction, type MenuLayout, panelActions, resolveCascadeMenuLayout } from './menuLayout'

const SLIDE_PX = 12
const SLIDE_MS = 200

export function useMenuPanels(actions: Readonly<Ref<readonly MenuAction[]>>) {
  const id = useId()
  const isOpen = ref(false)
  const layout = ref<MenuLayout>('right')
  const path = shallowRef<readonly string[]>([])

  async function go(to: readonly string[]): Promise<void> {
    const isBack = to.length < path.value.length
    const left = path.value.at(-1)
    path.value = to
    await nextTick()
    const rows = [...(document.getElementById(id)?.querySelectorAll('button') ?? [])]
    const returnTo = isBack ? items.value.findIndex(({ key }) => key === left) : 0
    rows[returnTo]?.focus()
    if (prefersReducedMotion()) return
    const from = { opacity: 0, translate: `${isBack ? -SLIDE_PX : SLIDE_PX}px`, offset: 0 }
    for (const row of rows) row.animate([from], { duration: SLIDE_MS, easing: 'ease-out' })
  }

  const items = computed((): readonly MenuAction[] =>
    layout.value === 'single' ? panelActions(actions.value, path.value, go) : actions.value,
  )

  /** Once the menu stands in its place, which takes a render after that is known. */
  async function placeMoreMenu(): Promise<void> {
    await nextTick()
    if (layout.value === 'single' || !isOpen.value) return
    const edges = document.getElementById(id)?.getBoundingClientRect()
    layout.value = edges ? resolveCascadeMenuLayout(edges, window.innerWidth) : 'single'
  }

  // Not on closing: the menu fades out as it was.
  watch(isOpen, (open) => {
    if (!open) return
    layout.value = shouldUseTaskMobileMode() ? 'single' : 'right'
    path.value = []
  })
  useEventListener('resize', () => (isOpen.value = false))

  return { id, isOpen, layout, items, placeMoreMenu }
}

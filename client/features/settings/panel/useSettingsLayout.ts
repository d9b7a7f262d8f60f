import { computed, provide, type Ref, ref, watch } from 'vue'
import { duoWebControlsActive, horizontalSizeClass, useWindowSize } from '@/kit'
import { MOBILE_WIDTH, SETTINGS_CONTENT_LAYOUT_KEY, WIDE_WIDTH } from '../contentLayout'

/** The phone shell on a large screen calls the width regular: there the sidebar pays off earlier. */
const WIDE_WIDTH_REGULAR = 584
const SIDEBAR_WIDTH = 224
const RAIL_WIDTH = 84

const REGULAR = 2

export interface SettingsLayout {
  /** The sidebar stands beside the page. */
  wide: boolean
  /** The page is as narrow as a phone. */
  mobile: boolean
}

export function decideLayout(width: number, sizeClass: 1 | 2 | null): SettingsLayout {
  const wide = sizeClass === null ? width >= WIDE_WIDTH : sizeClass === REGULAR && width >= WIDE_WIDTH_REGULAR
  return { wide, mobile: (wide ? width - SIDEBAR_WIDTH : width) < MOBILE_WIDTH }
}

/** The layout follows the panel's own width, and the window's until the panel is drawn. Its pages are told. */
export function useSettingsLayout(panel: Readonly<Ref<HTMLElement | null>>) {
  const { width: windowWidth } = useWindowSize()
  const panelWidth = ref(0)

  watch(panel, (element, _previous, onCleanup) => {
    panelWidth.value = 0
    if (!element) return
    const observer = new ResizeObserver(() => (panelWidth.value = element.clientWidth))
    observer.observe(element)
    onCleanup(() => observer.disconnect())
  })

  const layout = computed(() => {
    const room = windowWidth.value - (duoWebControlsActive.value ? RAIL_WIDTH : 0)
    return decideLayout(panelWidth.value || room, horizontalSizeClass.value)
  })
  const wide = computed(() => layout.value.wide)
  const mobile = computed(() => layout.value.mobile)
  const contentWide = computed(() => wide.value && !mobile.value)
  provide(SETTINGS_CONTENT_LAYOUT_KEY, { mobile, wide: contentWide })

  return { wide, mobile, contentWide }
}

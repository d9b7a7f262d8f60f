import { useEventListener } from '@vueuse/core'
import { computed, nextTick, onScopeDispose, type Ref, ref, shallowRef, watch } from 'vue'
import { type PageSlide, preparePageSlide } from '../motion/pageSlide'
import { useMotionAllowed } from '../motion/useMotionAllowed'
import type { SettingsPage, SettingsSection } from './sections'

interface NavigationOptions {
  isOpen: Readonly<Ref<boolean>>
  wide: Readonly<Ref<boolean>>
  panel: Readonly<Ref<HTMLElement | null>>
  /** The page with its header. */
  column: Readonly<Ref<HTMLElement | null>>
  /** The element that scrolls. */
  content: Readonly<Ref<HTMLElement | null>>
}

/** Which section is shown, and the way from one to the next. */
export function useSettingsPageNavigation({ isOpen, wide, panel, column, content }: NavigationOptions) {
  const isMotionAllowed = useMotionAllowed()
  /** Without a choice the layout decides. */
  const chosen = ref<SettingsPage | null>(null)
  const section = computed<SettingsSection>(() => chosen.value ?? (wide.value ? 'account' : 'overview'))
  const slide = shallowRef<PageSlide>()
  let offsets = new Map<string, number>()

  /** The button that was pressed may be gone, and keys must still reach the panel. */
  const focusPanel = (): void =>
    panel.value?.closest<HTMLElement>('[role="dialog"]')?.focus({ preventScroll: true })

  function endSlide(): void {
    slide.value?.end()
    slide.value = undefined
  }

  /** Scroll offsets by section, the current one included. */
  const readOffsets = (): Map<string, number> => offsets.set(section.value, content.value?.scrollTop ?? 0)

  async function navigate(target: SettingsPage | null, isBack = false): Promise<void> {
    endSlide()
    if ((target ?? 'overview') === section.value) return
    const slides = isOpen.value && !wide.value && isMotionAllowed.value
    readOffsets()
    // In the sidebar the focus stays on the item, so that the next one is a single key away.
    if (!wide.value || column.value?.contains(document.activeElement)) focusPanel()
    const own = slides && column.value && panel.value && preparePageSlide(column.value, panel.value, isBack)
    slide.value = own || undefined
    chosen.value = target
    await nextTick()
    if (chosen.value !== target) return
    content.value?.scrollTo({ top: wide.value ? 0 : (offsets.get(section.value) ?? 0) })
    if (!own || slide.value !== own) return
    await own.play()
    if (slide.value === own) endSlide()
  }

  /** Shows a section without motion, from its top, and with the offsets that are given for later. */
  function startAt(page: SettingsPage | null, remembered = new Map<string, number>()): void {
    endSlide()
    chosen.value = page
    offsets = remembered
    content.value?.scrollTo({ top: 0 })
  }

  watch([isOpen, wide, isMotionAllowed], endSlide)
  useEventListener(window, 'resize', endSlide)
  onScopeDispose(endSlide)

  return { section, sliding: computed(() => slide.value !== undefined), navigate, startAt, readOffsets }
}

export type SettingsPageNavigation = ReturnType<typeof useSettingsPageNavigation>

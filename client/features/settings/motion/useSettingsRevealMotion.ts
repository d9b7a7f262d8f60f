import { onScopeDispose, type Ref, watch } from 'vue'
import type { SettingsSection } from '../panel/sections'
import { revealContent, revealSidebar } from './reveal'
import { useMotionAllowed } from './useMotionAllowed'

interface RevealOptions {
  panel: Readonly<Ref<HTMLElement | null>>
  section: Readonly<Ref<SettingsSection>>
  /** The wide layout outside the phone shell. */
  isDesktop: Readonly<Ref<boolean>>
  isActive: Readonly<Ref<boolean>>
  /** Whoever comes back from a page finds the panel as they left it. */
  isRestoring: Readonly<Ref<boolean>>
}

/** Runs the reveal when the panel opens, and that of the page whenever the section changes. */
export function useSettingsRevealMotion({ panel, section, isDesktop, isActive, isRestoring }: RevealOptions) {
  const isAllowed = useMotionAllowed()
  let sidebar: AbortController | undefined
  let content: AbortController | undefined

  function cancel(): void {
    sidebar?.abort()
    content?.abort()
  }

  function revealPage(element: HTMLElement): void {
    content?.abort()
    if (section.value === 'overview' && !isDesktop.value) return
    content = new AbortController()
    revealContent(element, isDesktop.value, content.signal)
  }

  function revealAll(element: HTMLElement): void {
    cancel()
    if (isRestoring.value) return
    sidebar = new AbortController()
    if (isDesktop.value) revealSidebar(element, sidebar.signal)
    revealPage(element)
  }

  watch(
    [panel, isActive, section, isDesktop, isAllowed],
    ([element, active, shown], [formerElement, wasActive, formerlyShown]) => {
      if (!element || !active || !isAllowed.value) cancel()
      else if (element !== formerElement || !wasActive) revealAll(element)
      else if (shown !== formerlyShown) revealPage(element)
      else cancel()
    },
    { flush: 'post' },
  )
  onScopeDispose(cancel)
}

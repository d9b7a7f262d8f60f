/**
 * The button that led to another page, or opened a dialog, may be gone afterwards, and the focus with it. Tab
 * and a screen reader then go on at the page's heading.
 */
import { watch } from 'vue'
import type { Router } from 'vue-router'
import { hasOpenOverlay } from '@/kit'

function focusHeading(): void {
  if (document.activeElement !== document.body) return
  const heading = document.querySelector<HTMLElement>('#app h1')
  if (!heading) return
  heading.tabIndex = -1
  heading.focus({ preventScroll: true })
}

export function keepFocusOnPage(router: Router): void {
  watch([() => router.currentRoute.value.name, hasOpenOverlay], (_now, _before, onCleanup) => {
    if (hasOpenOverlay.value) return
    // Whoever knows a better place has taken the focus by then.
    const frame = requestAnimationFrame(focusHeading)
    onCleanup(() => cancelAnimationFrame(frame))
  })
}

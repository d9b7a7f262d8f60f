/*
 * Slides in the marked elements below `root` with the Web Animations API. Mounting starts the list
 * and the panels already there, and a mutation observer catches panels that appear later. `shown`
 * remembers panel names, so a panel rendered again under the same name stays still.
 */
import { useMediaQuery, useMutationObserver } from '@vueuse/core'
import { onMounted, onScopeDispose, type Ref, watch } from 'vue'

const SLIDE = [
  { opacity: 0, transform: 'translateX(-13px)' },
  { opacity: 1, transform: 'none' },
]
/**
 * The backwards fill holds the first keyframe during the delay. Without it an element would be
 * visible, vanish and then slide in.
 */
const TIMING = { duration: 285, easing: 'cubic-bezier(.16, 1, .3, 1)', fill: 'backwards' } as const
const PANELS_AFTER_MS = 150
const CONTENT_AFTER_MS = 160

/** The list and then the two panels slide in, each once, when they first appear on the page. */
export function useRecordsEntryAnimation(root: Readonly<Ref<HTMLElement | null>>): void {
  const isReduced = useMediaQuery('(prefers-reduced-motion: reduce)')
  if (isReduced.value) return
  const slides: Animation[] = []
  const shown = new Set<string>()
  let mountedAt = 0

  const slide = (element: Element, delay: number) => slides.push(element.animate(SLIDE, { ...TIMING, delay }))

  function slidePanels(): void {
    for (const panel of root.value?.querySelectorAll<HTMLElement>('[data-records-entry-panel]') ?? []) {
      const name = panel.dataset.recordsEntryPanel ?? ''
      if (shown.has(name)) continue
      shown.add(name)
      // Counted from mounting: a panel found after 40 ms waits 110 ms and its children 270 ms,
      // while one found after 150 ms starts at once.
      const delay = Math.max(0, PANELS_AFTER_MS - (performance.now() - mountedAt))
      slide(panel, delay)
      for (const child of panel.children) slide(child, delay + CONTENT_AFTER_MS)
    }
    if (shown.has('original') && shown.has('summary')) observer.stop()
  }

  function stop(): void {
    observer.stop()
    for (const one of slides) one.cancel()
  }

  const observer = useMutationObserver(root, slidePanels, { childList: true, subtree: true })
  onMounted(() => {
    mountedAt = performance.now()
    const list = root.value?.querySelector('[data-records-entry-list]')
    if (list) slide(list, 0)
    slidePanels()
  })
  watch(isReduced, stop)
  onScopeDispose(stop)
}

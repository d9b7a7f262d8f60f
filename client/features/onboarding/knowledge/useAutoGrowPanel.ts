/** Lets a panel grow with its content for as long as the page has room, so that the page itself needn't scroll. */
import { useEventListener, useMutationObserver, useResizeObserver } from '@vueuse/core'
import { computed, onMounted, onScopeDispose, type Ref } from 'vue'

type ElementRef = Readonly<Ref<HTMLElement | null>>

export interface AutoGrowOptions {
  enabled: () => boolean
  minHeight: () => number
  maxHeight: () => number
  onGrow: (height: number) => void
}

/**
 * `:scope >` takes only a direct child of the parent, so a footer nested inside the content is not
 * mistaken for the page's own.
 */
const footerBeside = (main: Element | null | undefined): HTMLElement | null =>
  main?.parentElement?.querySelector(':scope > footer') ?? null

/**
 * A textarea scrolls by itself, so its hidden part doesn't show in the height of the content
 * around it. The largest overflow counts, not the sum.
 */
const hiddenHeight = (content: HTMLElement): number =>
  Math.max(
    0,
    ...[content, ...content.querySelectorAll('textarea')].map((box) => box.scrollHeight - box.clientHeight),
  )

/** Negative when the main area holds more than can be seen. */
function freeSpace(main: HTMLElement): number {
  const { top, bottom } = main.getBoundingClientRect()
  const viewport = window.visualViewport
  // The visual viewport shrinks when an on-screen keyboard opens. Without a footer, Infinity drops
  // out of the minimum.
  const visibleBottom = Math.min(
    bottom,
    footerBeside(main)?.getBoundingClientRect().top ?? Infinity,
    viewport ? viewport.offsetTop + viewport.height : window.innerHeight,
  )
  const contentBottom = Math.max(
    top,
    ...[...main.children].map((child) => child.getBoundingClientRect().bottom),
  )
  // The rectangles move as the area scrolls, so `scrollTop` is added back. With top 100, content
  // bottom 500, 50 scrolled and 16 of padding, 466 is used; of 540 visible pixels, 74 are free.
  const used = contentBottom - top + main.scrollTop + Number.parseFloat(getComputedStyle(main).paddingBottom)
  return Math.min(main.clientHeight, visibleBottom - top) - used
}

export function useAutoGrowPanel(panel: ElementRef, content: ElementRef, options: AutoGrowOptions): void {
  const main = computed(() => panel.value?.closest<HTMLElement>('main, [data-grow-area]') ?? null)
  let frame = 0

  function adjust(): void {
    if (!options.enabled() || !panel.value || !content.value || !main.value) return
    const height = panel.value.offsetHeight
    const free = freeSpace(main.value)
    // Lack of room shrinks the panel, but not below its minimum: free -30, height 200 and minimum
    // 180 give -20. Otherwise it grows by the least of hidden text, free room and distance to the
    // maximum.
    const change =
      free < -1
        ? Math.max(free, options.minHeight() - height)
        : Math.max(0, Math.min(hiddenHeight(content.value), free, options.maxHeight() - height))
    // Setting the height sets off the resize observer again; ignoring changes below a pixel lets
    // that loop come to rest.
    if (Math.abs(change) < 1) return
    const next = Math.floor(height + change)
    // At once, so that a second panel measures the room that is really left.
    panel.value.style.height = `${next}px`
    options.onGrow(next)
  }

  function schedule(): void {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(adjust)
  }

  useEventListener(panel, 'input', schedule)
  useEventListener(window.visualViewport, 'resize', schedule)
  useResizeObserver([panel, main, computed(() => footerBeside(main.value))], schedule)
  useMutationObserver(content, schedule, { childList: true, characterData: true, subtree: true })
  onMounted(schedule)
  onScopeDispose(() => cancelAnimationFrame(frame))
}

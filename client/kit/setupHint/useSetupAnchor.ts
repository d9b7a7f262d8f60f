/*
 * Finds the control marked for a task, ties the hint's text to it through `aria-describedby` and
 * hands it out as a ref. Each task gets its own `watchPage` run, in which DOM changes and page
 * events all lead to `lookSoon`, and `look` then scrolls, attaches or dismisses. A run ends by
 * `dismiss`, which tells the caller, or by a bare `stop` when the task changes or the scope ends.
 */
import { onScopeDispose, shallowRef, watch } from 'vue'

const WAIT_FOR_ANCHOR_MS = 15_000
const SHOWN_MS = 12_000
const HIDDEN = '[inert], [aria-hidden="true"]'
/** After any of these the anchor may have come, moved or gone. */
const PAGE_EVENTS = ['animationend', 'transitionend', 'scroll'] as const

function findAnchor(task: string): HTMLElement | undefined {
  const all = document.querySelectorAll<HTMLElement>(`[data-enterprise-setup-anchor="${CSS.escape(task)}"]`)
  return [...all].find((one) => one.getClientRects().length > 0 && !one.closest(HIDDEN))
}

function isUncovered(element: HTMLElement): boolean {
  const { left, top, width, height } = element.getBoundingClientRect()
  // A centre outside the window gives null, which `contains` answers with false: a control
  // scrolled out of sight counts as covered.
  return element.contains(document.elementFromPoint(left + width / 2, top + height / 2))
}
function sticksOut(element: HTMLElement): boolean {
  const { top, bottom } = element.getBoundingClientRect()
  return top < 0 || bottom > window.innerHeight
}

/**
 * Touches only its own id: `own` becomes `own x` and then `own` again. The attribute goes when no
 * id is left.
 */
function describe(element: Element, id: string, isDescribed: boolean): void {
  const others = (element.getAttribute('aria-describedby') ?? '')
    .split(/\s+/)
    .filter((one) => one && one !== id)
  const ids = isDescribed ? [...others, id] : others
  if (ids.length > 0) element.setAttribute('aria-describedby', ids.join(' '))
  else element.removeAttribute('aria-describedby')
}

/**
 * Waits for the control of a task, brings it into view once, and holds on to it until the user does
 * anything, it is covered or gone, or its time is up.
 */
export function useSetupAnchor(task: () => string, textId: string, onDismiss: () => void) {
  const anchor = shallowRef<HTMLElement>()

  function watchPage(name: string): () => void {
    let timer: ReturnType<typeof setTimeout> | undefined
    let frame = 0
    let scrolledTo: HTMLElement | undefined
    let isOver = false

    const changes = new MutationObserver(lookSoon)

    function attach(element: HTMLElement | undefined): void {
      if (anchor.value) describe(anchor.value, textId, false)
      anchor.value = element
      if (element) describe(element, textId, true)
    }
    function stop(): void {
      isOver = true
      clearTimeout(timer)
      cancelAnimationFrame(frame)
      changes.disconnect()
      listen('removeEventListener')
      attach(undefined)
    }
    function dismiss(): void {
      if (isOver) return
      stop()
      onDismiss()
    }
    function dismissIn(delay: number): void {
      clearTimeout(timer)
      timer = setTimeout(dismiss, delay)
    }

    function look(): void {
      frame = 0
      const found = findAnchor(name)
      // `scrolledTo` stops a control taller than the window, which sticks out even after
      // scrolling, from being scrolled to again and again.
      if (found && !anchor.value && found !== scrolledTo && sticksOut(found)) {
        scrolledTo = found
        found.scrollIntoView({ block: 'nearest', inline: 'nearest' })
        lookSoon()
      } else if (!found || !isUncovered(found)) {
        // Before a control is attached, a missing or covered one merely prolongs the wait.
        if (anchor.value) dismiss()
      } else if (found !== anchor.value) {
        attach(found)
        dismissIn(SHOWN_MS)
      }
    }
    function lookSoon(): void {
      // Many changes share one frame; `look` resets `frame` first so that it can ask for another.
      if (!isOver) frame ||= requestAnimationFrame(look)
    }

    function onKeyDown({ key }: KeyboardEvent): void {
      if (key === 'Escape') dismiss()
    }
    function listen(change: 'addEventListener' | 'removeEventListener'): void {
      // Capturing, since the scroll event of an inner element doesn't bubble.
      for (const event of PAGE_EVENTS) document[change](event, lookSoon, true)
      window[change]('resize', lookSoon)
      document[change]('keydown', onKeyDown as EventListener, true)
      document[change]('pointerdown', dismiss, true)
      // A press of the pointer has been heard by now: this one came from the keyboard.
      document[change]('click', dismiss, true)
    }

    dismissIn(WAIT_FOR_ANCHOR_MS)
    changes.observe(document.body, { childList: true, subtree: true })
    listen('addEventListener')
    lookSoon()
    return stop
  }

  let stop: (() => void) | undefined
  watch(
    task,
    (name) => {
      stop?.()
      stop = watchPage(name)
    },
    { immediate: true },
  )
  onScopeDispose(() => stop?.())
  return anchor
}

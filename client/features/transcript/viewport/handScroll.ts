/** Tells whether a person is moving the transcript just now, by wheel, finger, pointer or keys. */
import { ScrollInput } from './scrollAnomaly'

export const USER_SCROLL_SETTLE_MS = 300
const WHEEL_MS = 250
const SCROLL_KEYS: ReadonlySet<string> = new Set([
  'ArrowUp',
  'ArrowDown',
  'PageUp',
  'PageDown',
  'Home',
  'End',
  ' ',
])
const POINTER = 1
const TOUCH = 2

export interface HandScrollOptions {
  readonly view: HTMLElement
  /** A movement may begin: the view still stands as the reader last saw it. */
  begin(): void
  /** Everything was let go; the view may still glide on. */
  release(): void
  /** The movement has come to rest. */
  rest(): void
  /** Every sign of input, for diagnosis. */
  note(kind: number, held: number): void
}

export interface HandScroll {
  isScrolling(): boolean
  /** A scroll event arrived: without a hand on it the view is gliding. */
  moved(): void
  /** Ends the movement at once, gliding included. */
  stop(): void
  dispose(): void
}

const now = (): number => performance.now()

export function createHandScroll({ view, begin, release, rest, note }: HandScrollOptions): HandScroll {
  let held = 0
  let lastWheel = -Infinity
  let lastMove = -Infinity
  let restTimer: ReturnType<typeof setTimeout> | undefined
  const listeners = new AbortController()

  const isScrolling = (): boolean =>
    held !== 0 || now() - lastWheel < WHEEL_MS || now() - lastMove < USER_SCROLL_SETTLE_MS

  function restLater(): void {
    clearTimeout(restTimer)
    restTimer = setTimeout(rest, USER_SCROLL_SETTLE_MS)
  }

  function setHeld(next: number, kind: number): void {
    const letGo = held !== 0 && next === 0
    held = next
    note(kind, held)
    if (!letGo) return
    lastMove = now()
    restLater()
    release()
  }

  const listen = <Type extends keyof DocumentEventMap>(
    target: HTMLElement | Document,
    types: readonly Type[],
    handle: (event: DocumentEventMap[Type]) => void,
  ): void => {
    const options = { passive: true, capture: target === document, signal: listeners.signal }
    for (const type of types) target.addEventListener(type, handle as EventListener, options)
  }

  listen(view, ['wheel'], () => {
    if (!isScrolling()) begin()
    lastWheel = now()
    restLater()
    note(ScrollInput.WHEEL, held)
  })
  listen(view, ['pointerdown'], () => {
    if (!isScrolling()) begin()
    setHeld(held | POINTER, ScrollInput.POINTER_DOWN)
  })
  const endTouch = (event: TouchEvent): void => {
    const kind = event.type === 'touchend' ? ScrollInput.TOUCH_END : ScrollInput.TOUCH_CANCEL
    if (held & TOUCH && event.touches.length === 0) setHeld(held & ~TOUCH, kind)
  }
  listen(view, ['touchstart'], ({ target }) => {
    if (!isScrolling()) begin()
    setHeld(held | TOUCH, ScrollInput.TOUCH_START)
    // The row under the finger may leave the page meanwhile; the end of the touch is told to it alone.
    for (const type of ['touchend', 'touchcancel'] as const) {
      target?.addEventListener(type, endTouch as EventListener, { once: true, passive: true })
    }
  })
  listen(view, ['keydown'], ({ key }) => {
    note(ScrollInput.KEY_DOWN, held)
    if (!SCROLL_KEYS.has(key)) return
    if (!isScrolling()) begin()
    lastMove = now()
    restLater()
  })
  listen(document, ['pointerup', 'pointercancel'], ({ type }) => {
    const kind = type === 'pointerup' ? ScrollInput.POINTER_UP : ScrollInput.POINTER_CANCEL
    if (held & POINTER) setHeld(held & ~POINTER, kind)
  })
  // Letting go of a scroll bar isn't always told; a pointer that moves without a button tells it too.
  listen(document, ['pointermove'], ({ buttons }) => {
    if (held & POINTER && buttons === 0) setHeld(held & ~POINTER, ScrollInput.POINTER_UP)
  })
  listen(document, ['touchend', 'touchcancel'], endTouch)
  window.addEventListener(
    'blur',
    () => {
      if (held) setHeld(0, ScrollInput.BLUR)
    },
    { signal: listeners.signal },
  )

  return {
    isScrolling,
    moved() {
      if (held === 0) lastMove = now()
      restLater()
    },
    stop() {
      lastWheel = -Infinity
      lastMove = -Infinity
      clearTimeout(restTimer)
      // Taking the scroll bar away for a moment is what ends a glide in every browser.
      const { overflow } = view.style
      view.style.overflow = 'hidden'
      void view.offsetHeight
      view.style.overflow = overflow
    },
    dispose() {
      clearTimeout(restTimer)
      listeners.abort()
    },
  }
}

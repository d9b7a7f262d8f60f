/** Hand-overs between pages, played by copies on a layer above the live ones. One at a time. */
import { isHarnessMode } from '@/core/platform'
import { prefersReducedMotion } from '../dialog/motion'
import { cloneForRouteMotion } from './cloneForRouteMotion'
import { closingMotions, type Motion, turningMotions } from './motions'

type Kind = 'forward' | 'back' | 'close'
type Page = HTMLElement | null | undefined
/**
 * The first call of `finish` counts. Later ones, and any after a cancel, do nothing.
 */
export interface RouteTransition {
  finish(next?: Page): void
}

/**
 * Limits the wait for `finish`, and is started afresh when deferred motions begin to play.
 */
const SAFETY_LIMIT_MS = 1500

/**
 * Owns everything the running transition has set up: aborting it removes the layer, listeners,
 * timer and animations. The two below are just handles for whoever finishes it.
 */
let current: AbortController | undefined
let forward: RouteTransition | undefined
let returning: RouteTransition | undefined

/**
 * The abort runs all the clean-up before it returns. Calling this with nothing running is
 * harmless.
 */
export function cancelRouteTransitions(): void {
  current?.abort()
  current = forward = returning = undefined
}

const onEnd = (signal: AbortSignal, undo: () => void): void => signal.addEventListener('abort', undo)

function createLayer(signal: AbortSignal): HTMLElement {
  const layer = document.body.appendChild(document.createElement('div'))
  layer.className = 'settings-route-ghost'
  layer.setAttribute('aria-hidden', 'true')
  layer.style.cssText = 'position: fixed; inset: 0; z-index: 10000; overflow: hidden'
  onEnd(signal, () => layer.remove())
  // The copies have fixed sizes in px, so they no longer fit once the window changes. The signal
  // also takes these listeners away again.
  window.addEventListener('resize', cancelRouteTransitions, { signal })
  window.addEventListener('pagehide', cancelRouteTransitions, { signal })
  matchMedia('(prefers-reduced-motion: reduce)').addEventListener('change', cancelRouteTransitions, {
    signal,
  })
  return layer
}

/** The live page takes no input while its copy moves, and gets the focus afterwards. */
function holdStill(page: HTMLElement, signal: AbortSignal): void {
  // Has to be read before the page is made inert, as an inert page loses the focus. The former
  // state is put back, so a page that was inert already stays so.
  const wasInert = page.inert
  const focused = page.contains(document.activeElement)
    ? document.activeElement
    : page.querySelector('button:enabled')
  page.inert = true
  onEnd(signal, () => {
    page.inert = wasInert
    // Moves the focus only if nothing else has taken it meanwhile. The page must have its old
    // state back by then, because an inert element can't be focused.
    if (focused instanceof HTMLElement && document.activeElement === document.body) {
      focused.focus({ preventScroll: true })
    }
  })
}

function play(motions: Motion[], isPaused: boolean, signal: AbortSignal): Animation[] {
  // Filling both ways holds the first frame during a delay or pause and the last one until
  // clean-up, so no page jumps back.
  const animations = motions.map(([element, frames, timing]) =>
    element.animate(frames, { ...timing, fill: 'both', id: 'settings-route-motion' }),
  )
  if (isPaused) for (const one of animations) one.pause()
  onEnd(signal, () => animations.forEach((one) => one.cancel()))
  // Cancelled animations reject, hence `allSettled`. The check of the signal keeps an old
  // transition from ending its successor. With no motions this settles at once and ends the
  // transition.
  void Promise.allSettled(animations.map(({ finished }) => finished)).then(
    () => signal.aborted || cancelRouteTransitions(),
  )
  return animations
}

/** Copies the page now; `finish` moves the copy. `isDeferred` gives the next page two frames to lay itself out. */
export function createRouteTransition(
  page: Page,
  kind: Kind,
  fades: boolean,
  isDeferred = false,
): RouteTransition | undefined {
  // Comes first, so the running transition ends even if no new one is made.
  cancelRouteTransitions()
  if (!page || isHarnessMode() || prefersReducedMotion()) return undefined
  current = new AbortController()
  const { signal } = current
  const layer = createLayer(signal)
  const outgoing = cloneForRouteMotion(page, layer)
  let safetyTimer = setTimeout(cancelRouteTransitions, SAFETY_LIMIT_MS)
  let isFinishing = false
  // Reads the variable at the end rather than now, since `start` puts a new timer into it.
  onEnd(signal, () => clearTimeout(safetyTimer))

  function motionsTo(next: Page): Motion[] {
    if (kind === 'close') return closingMotions(outgoing, fades)
    if (!next) return []
    // On a deferred way back the live page itself moves; otherwise a copy of it does.
    const incoming = isDeferred && kind === 'back' ? next : cloneForRouteMotion(next, layer)
    if (kind === 'forward') incoming.setAttribute('data-settings-route-incoming', '')
    else outgoing.style.zIndex = '1'
    // On the way back the outgoing copy is raised above, as the later child would otherwise cover
    // it.
    return turningMotions(outgoing, incoming, kind === 'back', fades)
  }
  function start(animations: Animation[]): void {
    // The transition may have been cancelled during the two frames.
    if (signal.aborted) return
    for (const one of animations) one.play()
    clearTimeout(safetyTimer)
    safetyTimer = setTimeout(cancelRouteTransitions, SAFETY_LIMIT_MS)
  }

  return {
    finish(next) {
      if (signal.aborted || isFinishing) return
      isFinishing = true
      if (next) holdStill(next, signal)
      const waits = isDeferred && kind !== 'close'
      // Deferred motions are created paused, so the pages already stand in their first frame while
      // the new one lays itself out.
      const animations = play(motionsTo(next), waits, signal)
      if (waits) requestAnimationFrame(() => requestAnimationFrame(() => start(animations)))
    },
  }
}

export function beginForwardRouteTransition(page: Page, fades: boolean, isDeferred = false): void {
  forward = createRouteTransition(page, 'forward', fades, isDeferred)
}
export function finishForwardRouteTransition(next: Page): void {
  forward?.finish(next)
  forward = undefined
}

export function beginRouteTransition(
  page: Page,
  fades: boolean,
  kind: 'back' | 'close',
  isDeferred = false,
): void {
  returning = createRouteTransition(page, kind, fades, isDeferred)
}
export function finishRouteTransition(next?: Page): void {
  returning?.finish(next)
  returning = undefined
}
/**
 * Turns false as soon as `finish` is called, though the motion may still be playing. It also stays
 * false if no transition was made, as with reduced motion.
 */
export const hasPendingRouteTransition = (): boolean => returning !== undefined

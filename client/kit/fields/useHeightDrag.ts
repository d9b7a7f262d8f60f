/*
 * One drag lives at a time: its listeners sit on the document under one abort signal, so letting
 * go, a new press or the end of the scope clears them together.
 */
import { onScopeDispose } from 'vue'

type Press = MouseEvent | TouchEvent

const pointerY = (event: Press): number | undefined =>
  'touches' in event ? event.touches[0]?.clientY : event.clientY

/** For a field's grip: follows the pointer until it is let go, and tells how far it has gone. */
export function useHeightDrag() {
  let drag: AbortController | undefined

  function end(): void {
    drag?.abort()
    drag = undefined
    document.body.classList.remove('is-resizing-field')
  }

  function start(press: Press, follow: (byPx: number) => void): void {
    press.preventDefault()
    end()
    const from = pointerY(press) ?? 0
    const { signal } = (drag = new AbortController())
    function move(event: Press): void {
      event.preventDefault()
      // Counted from the press, not from the last move: pressed at 100, positions 130 and 120 give
      // 30 and 20.
      follow((pointerY(event) ?? from) - from)
    }
    for (const type of ['mousemove', 'touchmove'] as const) {
      // `preventDefault` has no effect in a passive listener.
      document.addEventListener(type, move, { signal, passive: false })
    }
    for (const type of ['mouseup', 'touchend', 'touchcancel'] as const) {
      document.addEventListener(type, end, { signal })
    }
    document.body.classList.add('is-resizing-field')
  }

  onScopeDispose(end)
  return start
}

const TAP_MS = 500
const TAP_PX = 10

/** For a row of buttons: presses one when a finger lifts. While a list still glides, a phone sends no click for a tap. */
export function useTapOnRelease() {
  let start: { x: number; y: number; at: number } | undefined
  const forget = (): void => (start = undefined)

  function touchstart({ touches, timeStamp }: TouchEvent): void {
    start =
      touches.length === 1 ? { x: touches[0]!.clientX, y: touches[0]!.clientY, at: timeStamp } : undefined
  }

  function tappedButton({ touches, changedTouches, timeStamp, target }: TouchEvent): HTMLElement | null {
    const finger = changedTouches[0]
    if (!start || !finger || touches.length > 0 || timeStamp - start.at > TAP_MS) return null
    const { clientX: x, clientY: y } = finger
    const button = (target as Element).closest('button')
    const isOnButton = button?.contains(document.elementFromPoint(x, y))
    return isOnButton && Math.hypot(x - start.x, y - start.y) <= TAP_PX ? button : null
  }

  return {
    touchstartPassive: touchstart,
    touchcancel: forget,
    pointercancel: forget,
    touchend(event: TouchEvent): void {
      const button = tappedButton(event)
      if (button) {
        if (event.cancelable) event.preventDefault()
        button.click()
      }
      forget()
    },
  }
}

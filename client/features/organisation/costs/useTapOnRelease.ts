const TAP_MS = 500
const TAP_PX = 10

/** Listeners that act when a finger lifts: while a list still glides, a phone sends no click for a tap. */
export function useTapOnRelease() {
  let start: { x: number; y: number; at: number } | undefined
  const forget = (): void => (start = undefined)

  function touchstart({ touches, timeStamp }: TouchEvent): void {
    start =
      touches.length === 1 ? { x: touches[0]!.clientX, y: touches[0]!.clientY, at: timeStamp } : undefined
  }

  function isTap({ touches, changedTouches, timeStamp, currentTarget }: TouchEvent): boolean {
    const finger = changedTouches[0]
    if (!start || !finger || touches.length > 0 || timeStamp - start.at > TAP_MS) return false
    const { clientX: x, clientY: y } = finger
    const isOnButton = (currentTarget as Element).contains(document.elementFromPoint(x, y))
    return isOnButton && Math.hypot(x - start.x, y - start.y) <= TAP_PX
  }

  return (act: () => void) => ({
    touchstartPassive: touchstart,
    touchcancel: forget,
    pointercancel: forget,
    touchend(event: TouchEvent): void {
      if (isTap(event)) {
        if (event.cancelable) event.preventDefault()
        act()
      }
      forget()
    },
  })
}

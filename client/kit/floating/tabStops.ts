const STOPS = 'a[href], button, input, select, textarea, [tabindex], [contenteditable=true]'

const isStop = (element: HTMLElement): boolean =>
  element.tabIndex >= 0 &&
  !element.matches(':disabled, [type=radio]:not(:checked)') &&
  element.getClientRects().length > 0

/** Whether this press of Tab would take the focus out of the box. */
export function leavesByTab(box: HTMLElement, { key, shiftKey, target }: KeyboardEvent): boolean {
  if (key !== 'Tab') return false
  const stops = [...box.querySelectorAll<HTMLElement>(STOPS)].filter(isStop)
  if (stops.length === 0) return true
  return shiftKey ? target === box || target === stops[0] : target === stops.at(-1)
}

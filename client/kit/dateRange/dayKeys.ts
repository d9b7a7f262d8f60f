/** Element Plus's calendar of ranges has no keys. With these, arrows walk its days, and Enter or Space picks one. */
import { nextTick } from 'vue'

const STEPS: Partial<Record<string, number>> = { ArrowUp: -7, ArrowDown: 7, ArrowLeft: -1, ArrowRight: 1 }

const findShown = (within: Element, selector: string): HTMLElement[] =>
  [...within.querySelectorAll<HTMLElement>(selector)].filter(({ offsetWidth }) => offsetWidth > 0)
/** In order, over one month or two. */
const findDays = (within: Element): HTMLElement[] => findShown(within, 'td:not(.prev-month, .next-month)')
const countFirstMonth = (panel: Element): number => findDays(panel.querySelector('table')!).length

export function focusChosenDay(panel: Element): void {
  const days = findDays(panel)
  const day = ['start-date', 'today'].map((name) => days.find(({ classList }) => classList.contains(name)))
  ;(day[0] ?? day[1] ?? days[0])?.focus({ preventScroll: true })
}

export async function onDayKey(panel: Element, event: KeyboardEvent): Promise<void> {
  const days = findDays(panel)
  const at = days.findIndex((day) => day === event.target)
  if (at < 0) return
  if (event.key === 'Enter' || event.key === ' ') {
    event.preventDefault()
    days[at]!.click()
    return
  }
  let step = STEPS[event.key]
  if (!step) return
  event.preventDefault()
  if (Math.abs(step) === 1 && getComputedStyle(panel).direction === 'rtl') step = -step

  let next = at + step
  if (!days[next]) {
    const gone = countFirstMonth(panel)
    findShown(panel, step > 0 ? '.arrow-right' : '.arrow-left')[0]?.click()
    // The calendar takes the focus to the month's first day once it is drawn.
    await nextTick()
    await nextTick()
    next += step > 0 ? -gone : countFirstMonth(panel)
  }
  const day = findDays(panel)[next]
  day?.focus()
  // The range that is being chosen is drawn up to the pointer.
  day?.dispatchEvent(new MouseEvent('mousemove', { bubbles: true }))
}

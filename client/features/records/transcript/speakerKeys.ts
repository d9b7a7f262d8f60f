/**
 * The names in front of the paragraphs are no stops of the Tab key, which would take hundreds of presses past
 * them. From the transcript, or from a name, the arrow keys go to the next one.
 */
import { firstInView } from './blocks'

const NAME = '.speaker:enabled'

export function moveToSpeaker(view: HTMLElement, event: KeyboardEvent): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  const from = event.target as HTMLElement
  if (!step || (from !== view && !from.matches(NAME))) return
  const names = [...view.querySelectorAll<HTMLElement>(NAME)]
  const next = from === view ? firstInView(view, NAME) : names[names.indexOf(from) + step]
  if (!next) return
  event.preventDefault()
  next.focus({ preventScroll: true })
  next.closest('[data-row]')!.scrollIntoView({ block: 'nearest' })
}

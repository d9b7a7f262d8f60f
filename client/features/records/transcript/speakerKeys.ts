/**
 * The names in front of the paragraphs are no stops of the Tab key, which would take hundreds of presses past
 * them. From the transcript, or from a name, the arrow keys go to the next one.
 */
import { blocksBetween } from './blocks'

const NAME = '.speaker:enabled'

function firstNameInView(view: HTMLElement): HTMLElement | undefined {
  const { top, bottom } = view.getBoundingClientRect()
  return blocksBetween(view.firstElementChild!, top, bottom)
    .flatMap((block) => [...block.querySelectorAll<HTMLElement>(NAME)])
    .find((name) => name.getBoundingClientRect().bottom > top)
}

export function moveToSpeaker(view: HTMLElement, event: KeyboardEvent): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  const from = event.target as HTMLElement
  if (!step || (from !== view && !from.matches(NAME))) return
  const names = [...view.querySelectorAll<HTMLElement>(NAME)]
  const next = from === view ? firstNameInView(view) : names[names.indexOf(from) + step]
  if (!next) return
  event.preventDefault()
  next.focus({ preventScroll: true })
  next.closest('[data-row]')!.scrollIntoView({ block: 'nearest' })
}

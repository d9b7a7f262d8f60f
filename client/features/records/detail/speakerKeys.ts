/**
 * The names in front of the paragraphs are no stops of the Tab key, which would take hundreds of presses past
 * them. From the transcript, or from a name, the arrow keys go to the next one.
 */
const NAME = '.speaker:enabled'

const isBelow = (element: Element, top: number): boolean => element.getBoundingClientRect().bottom > top

/** Only what is near the view is asked for its place: the browser would have to lay the others out. */
function firstNameInView(view: HTMLElement): HTMLElement | undefined {
  const { top } = view.getBoundingClientRect()
  const block = [...view.querySelectorAll('.detail-rows')].find((one) => isBelow(one, top))
  const names = [block, block?.nextElementSibling].flatMap((one) => [
    ...(one?.querySelectorAll<HTMLElement>(NAME) ?? []),
  ])
  return names.find((one) => isBelow(one, top))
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

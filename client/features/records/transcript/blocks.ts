/**
 * A long record stands in the page as blocks of paragraphs, which the browser lays out only near the view, and
 * these in sections: it looks at each block beside the view with every key press, and at none behind a far section.
 */
export const ROWS_IN_BLOCK = 10
export const BLOCKS_IN_SECTION = 20

export const groupsOf = <Item>(items: readonly Item[], size: number): (readonly Item[])[] =>
  Array.from({ length: Math.ceil(items.length / size) }, (_, at) => items.slice(at * size, (at + 1) * size))

/** The blocks that reach into a stretch of the screen. Asking any other would make the browser lay it out. */
export function blocksBetween(list: Element, top: number, bottom: number): Element[] {
  const reaching = ({ children }: Element): Element[] =>
    [...children].filter((one) => {
      const box = one.getBoundingClientRect()
      return box.bottom > top && box.top < bottom
    })
  return reaching(list).flatMap(reaching)
}

/** The first element of a kind that begins in view. */
export function firstInView<Found extends HTMLElement>(view: HTMLElement, kind: string): Found | undefined {
  const { top, bottom } = view.getBoundingClientRect()
  return blocksBetween(view.firstElementChild!, top, bottom)
    .flatMap((block) => [...block.querySelectorAll<Found>(kind)])
    .find((one) => one.getBoundingClientRect().top >= top)
}

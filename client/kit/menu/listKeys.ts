/** Moving through a list by arrows, Home, End, or by typing the beginning of a name. */

/** Letters further apart than this begin a new name. */
const TYPING_PAUSE_MS = 700

/**
 * `names` gives, for each row, all that it is called. The answer is the row that a key leads to, if any. A short list
 * may wrap: its last row leads to the first.
 */
export function createListKeys(names: () => readonly (readonly string[])[], { wraps = false } = {}) {
  let typed = ''
  let typedAt = -Infinity

  function findTyped({ key, timeStamp }: KeyboardEvent, from: number): number | undefined {
    const letter = key.toLocaleLowerCase()
    // The same letter again steps through the names that begin with it.
    typed = timeStamp - typedAt > TYPING_PAUSE_MS || typed === letter ? letter : typed + letter
    typedAt = timeStamp
    const rows = names().flatMap((row, at) =>
      row.some((name) => name.toLocaleLowerCase().startsWith(typed)) ? at : [],
    )
    const first = typed === letter ? from + 1 : from
    return rows.find((at) => at >= first) ?? rows[0]
  }

  /** `from` is -1 while no row has the focus. */
  return (event: KeyboardEvent, from: number): number | undefined => {
    if (event.ctrlKey || event.metaKey || event.altKey) return undefined
    if (/^\S$/u.test(event.key)) return findTyped(event, from)
    const last = names().length - 1
    if (last < 0) return undefined
    const moves: Partial<Record<string, number>> = {
      ArrowUp: from > 0 ? from - 1 : wraps ? last : 0,
      ArrowDown: from < last ? from + 1 : wraps ? 0 : last,
      Home: 0,
      End: last,
    }
    typed = ''
    return moves[event.key]
  }
}

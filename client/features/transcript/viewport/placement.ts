/**
 * Where the drawn rows stand in the scrolling view. Two rules: text that is followed glides to its end,
 * and for a reader who has scrolled back the same words stay at the same place, whatever grows, shrinks
 * or regroups around them. Each correction is made after the browser laid the page out and before it
 * paints, so that nobody sees the difference.
 */
import { prefersReducedMotion } from '@/kit'
import type { MeasuredRows } from './measuredRows'
import { anchorsInView, findAnchor, moveAnchor, type ReadingAnchor } from './readingAnchor'

/** A newest line that is taken back keeps its room free, up to this share of the view. */
const KEPT_ROOM = 0.25
/** New lines glide in, and are there after about three times as long. */
const GLIDE_PACE_MS = 70
const FRAME_MS = 1000 / 60

export interface PlacementOptions {
  readonly view: HTMLElement
  /** Stand for the rows that aren't drawn. */
  readonly above: HTMLElement
  readonly below: HTMLElement
  readonly rows: MeasuredRows
  /** The rows in the page, the end exclusive. */
  readonly drawn: Readonly<{ first: number; end: number }>
  record(kind: number, before: number, target: number, after: number): void
}

export type Placement = ReturnType<typeof createPlacement>

export function createPlacement({ view, above, below, rows, drawn, record }: PlacementOptions) {
  /**
   * By how much the page's offsets differ from the sums of the row heights. While a hand scrolls, rows
   * that turn out higher than estimated are made up for here: writing the position would stop the hand.
   */
  let shift = 0
  let room = 0
  let aboveHeight = -1
  let belowHeight = -1
  let anchor: ReadingAnchor | null = null
  /** What else could be read before the list changed, in case the anchor is not in it any more. */
  let neighbours: readonly ReadingAnchor[] = []
  /** The view had jumped to rows that weren't drawn yet, so the place at its top is still to be found. */
  let isProvisional = false
  /** Where followed text was last put. */
  let endTop = -Infinity
  /** When the view last took a step towards the end; null while it rests. */
  let glidedAt: number | null = null
  /** Where the last correction left the view, until its scroll event has come. */
  let placedTop: number | null = null
  /** Where the view stood when it was last put right or reported as moved. */
  let knownTop = 0

  function placeSpacers(): void {
    const aboveNow = Math.max(0, rows.heights.prefix(drawn.first) + shift)
    const belowNow = Math.max(0, rows.total - rows.heights.prefix(drawn.end)) + room
    if (aboveNow !== aboveHeight) above.style.height = `${aboveNow}px`
    if (belowNow !== belowHeight) below.style.height = `${belowNow}px`
    aboveHeight = aboveNow
    belowHeight = belowNow
  }

  function scrollTo(top: number, kind: number): void {
    const before = view.scrollTop
    view.scrollTop = top
    const after = view.scrollTop
    if (after !== before) placedTop = after
    knownTop = after
    record(kind, before, top, after)
  }

  /** From far away, or from where another layout left the view, a glide would only be a blur. */
  function stepTowards(end: number): number {
    const distance = end - view.scrollTop
    const glides =
      endTop > -Infinity && distance > 1 && distance <= view.clientHeight && !prefersReducedMotion()
    const now = performance.now()
    const elapsed = glidedAt === null ? FRAME_MS : now - glidedAt
    const step = glides ? Math.ceil(distance * (1 - Math.exp(-elapsed / GLIDE_PACE_MS))) : distance
    glidedAt = step < distance ? now : null
    return view.scrollTop + step
  }

  /** Room below the text that lets the view stay where it is although the text became shorter. */
  function keepRoomFor(top: number, textEnd: number): void {
    const missing = Math.round(top + view.clientHeight - textEnd)
    room = missing > 0 && missing <= view.clientHeight * KEPT_ROOM ? missing : 0
  }

  /** How far the reader has moved the view without an event yet. Text that gets shorter moves it too. */
  function unreportedMove(): number {
    const moved = view.scrollTop - knownTop
    const isAtEnd = view.scrollTop + view.clientHeight >= view.scrollHeight - 1
    return Math.abs(moved) < 1 || (moved < 0 && isAtEnd) ? 0 : moved
  }

  function remember(): void {
    anchor = anchorsInView(view).next().value ?? null
    neighbours = []
    knownTop = view.scrollTop
    isProvisional = knownTop < aboveHeight
  }

  return {
    placeSpacers,
    remember,

    /** The top of the view, in sums of row heights. */
    readingTop: (): number => view.scrollTop - shift,

    /** To be called before the page shows a changed list. */
    noteNeighbours(): void {
      const moved = unreportedMove()
      neighbours = anchor ? Array.from(anchorsInView(view), (one) => moveAnchor(one, moved)) : []
    },

    /** The reader's place, if it was remembered, and what stands below it. */
    get anchors(): readonly ReadingAnchor[] {
      return anchor ? [anchor, ...neighbours] : []
    },

    /** To be asked once for each scroll event. */
    wasMovedByReader(): boolean {
      const isOwn = placedTop !== null && Math.abs(view.scrollTop - placedTop) < 1
      placedTop = null
      knownTop = view.scrollTop
      return !isOwn
    },

    /** The browser may have moved the view already when it tells of a wheel or a finger. */
    get knownTop(): number {
      return knownTop
    },

    /**
     * Tells whether the view stands above the place where followed text was left. One that grows is moved up
     * by the browser, and still stands at the end.
     */
    isAboveEnd: (tolerance: number): boolean =>
      view.scrollTop < endTop - tolerance &&
      view.scrollTop < view.scrollHeight - view.clientHeight - tolerance,

    /** The page has pushed the view down, or let it go up: what is read stays where it was in the window. */
    viewMoved(distance: number): void {
      anchor &&= moveAnchor(anchor, -distance)
      neighbours = neighbours.map((one) => moveAnchor(one, -distance))
    },

    /** For changes of the whole layout, after which the old end means nothing. */
    forgetEnd(): void {
      endTop = -Infinity
      // Else followed text would take what the browser has moved for a reader's own move.
      if (!anchor) knownTop = view.scrollTop
    },

    pin(kind: number): void {
      if (unreportedMove() !== 0) return
      anchor = null
      shift = 0
      keepRoomFor(endTop, view.scrollHeight - room)
      placeSpacers()
      const end = view.scrollHeight - view.clientHeight
      const top = stepTowards(end)
      if (Math.abs(view.scrollTop - top) >= 1) scrollTo(top, kind)
      knownTop = view.scrollTop
      endTop = glidedAt === null ? knownTop : end
    },

    /** The view is on its way to the end, and wants to be pinned again in the next frame. */
    isGliding: (): boolean => glidedAt !== null,

    hold(isByHand: boolean, kind: number): void {
      glidedAt = null
      if (!anchor) remember()
      const moved = unreportedMove()
      const places = anchor ? [anchor, ...neighbours] : []
      const found = findAnchor(
        view,
        places.map((one) => moveAnchor(one, -moved)),
      )
      knownTop = view.scrollTop
      endTop = -Infinity
      const drift = found?.drift ?? 0
      anchor = found?.anchor ?? null
      neighbours = []
      const start = rows.heights.prefix(drawn.first)
      if (isByHand && drawn.first > 0 && start + shift >= drift) {
        shift -= drift
        placeSpacers()
        return
      }
      // Scroll positions are whole pixels. The spacer takes the fraction, so that the text doesn't creep.
      const wanted = start - aboveHeight + drift
      const step = Math.round(wanted)
      const top = view.scrollTop + step
      const textEnd = view.scrollHeight - room + step - drift
      shift = step - wanted
      keepRoomFor(top, textEnd)
      placeSpacers()
      if (step !== 0) scrollTo(top, kind)
      if (isProvisional || !anchor) remember()
    },
  }
}

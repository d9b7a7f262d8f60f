/**
 * The transcript's list: which rows are drawn, and when their places are put right.
 *
 * Any change takes the same steps, all of it before the next paint: `draw` chooses the rows around the
 * place that will be seen, Vue puts them into the page, and `settle` measures them and lets `placement`
 * move the view, to the end of followed text or back to the words that somebody reads. What changes
 * without a new list (sizes of text or window, late fonts) enters at `settle`, a scroll at `draw`.
 */
import {
  type InjectionKey,
  onBeforeUnmount,
  onBeforeUpdate,
  onMounted,
  onUpdated,
  provide,
  shallowRef,
  type ShallowRef,
  watch,
} from 'vue'
import { realtimeObservation } from '@/core/diagnostics'
import { isUiForeground } from '@/core/platform'
import type { TranscriptParagraph } from '@/realtime/results'
import { captionLatencyProbe } from '@/realtime/line'
import { createDiagnostics } from './diagnostics'
import { areSameRows, type DrawnRow, rowsToDraw, selectedRows } from './drawnRows'
import { createHandScroll, type HandScroll } from './handScroll'
import { HEIGHT_TOLERANCE_PX, MeasuredRows } from './measuredRows'
import { createPlacement, type Placement } from './placement'
import { ScrollAction, type ScrollAnomalyReport } from './scrollAnomaly'
import { watchViewPlace } from './viewPlace'

const FIRST_VIEW_HEIGHT_PX = 600
const AWAY_PX = 2
/** How long a glide that the host began is left alone. */
const GLIDE_MS = 320
/** Live text changes only the newest rows. More rows than that change when the whole layout does. */
const LIVE_ROWS = 2

export interface TranscriptViewportProps {
  readonly items: readonly TranscriptParagraph[]
  /** Changes whenever the items changed. */
  readonly version: number
  /** Changes when the list was rebuilt: earlier positions mean nothing. */
  readonly generation: number
  /** Keep the newest text in view. */
  readonly follow: boolean
  /** The first row that came into view with this version although it stands among older ones. */
  readonly revealedAt?: number
}

/** Older text came into view above the place that is being read. */
export interface HistoricalReveal {
  readonly revealed_index: number
  readonly reading_index: number
  readonly visible_rows: number
}

export interface TranscriptViewportEvents {
  userScrollAway(): void
  /** Words in this view were marked, or are marked no longer. */
  selectionChange(hasSelection: boolean): void
  historicalReveal(details: HistoricalReveal): void
  scrollAnomaly(report: ScrollAnomalyReport): void
}

export interface TranscriptViewportElements {
  readonly view: Readonly<ShallowRef<HTMLElement | null>>
  readonly above: Readonly<ShallowRef<HTMLElement | null>>
  readonly below: Readonly<ShallowRef<HTMLElement | null>>
}

/** Watches the size of each row from its entry into the page until it leaves. */
export const ROW_SIZES: InjectionKey<Pick<ResizeObserver, 'observe' | 'unobserve'>> =
  Symbol('transcriptRowSizes')

/** How the diagnostics name a correction, by what made it necessary. */
const PLACED_BY = {
  version: { pinned: ScrollAction.FOLLOW_VERSION, held: ScrollAction.ANCHOR_APPLIED },
  frame: { pinned: ScrollAction.FOLLOW_SETTLE, held: ScrollAction.ANCHOR_SETTLED },
  sizes: { pinned: ScrollAction.FOLLOW_SETTLE, held: ScrollAction.POSITION_KEPT },
} as const

const now = (): number => performance.now()

/** Rows far from the view lie apart from the others, and pasted with their layout they would cover each other. */
function copyWithoutLayout(event: ClipboardEvent): void {
  const text = String(document.getSelection())
  if (event.defaultPrevented || !text) return
  event.clipboardData?.setData('text/plain', text)
  event.preventDefault()
}

export function useTranscriptViewport(
  props: TranscriptViewportProps,
  { view, above, below }: TranscriptViewportElements,
  events: TranscriptViewportEvents,
) {
  const rows = new MeasuredRows()
  const drawnRows = shallowRef<readonly DrawnRow[]>([])
  const drawn = { first: 0, end: 0 }
  /** Drawn paragraphs whose height may not be the known one. */
  const unmeasured = new Set<TranscriptParagraph>()
  let viewHeight = FIRST_VIEW_HEIGHT_PX
  /** As `viewSize` last heard of it. */
  let viewWidth = 0
  let placement: Placement | undefined
  let hand: HandScroll | undefined
  let takeViewMove: (() => number) | undefined
  let gestureTop = 0
  let glideUntil = -Infinity
  let frame = 0
  let glideFrame = 0
  let mustSettle = false
  let hasSelection = false

  const viewport = {
    get element() {
      return view.value
    },
    rows,
    drawn,
    props,
  }
  const { record, ...diagnostics } = createDiagnostics(viewport, events.scrollAnomaly)

  const userScrolling = (): boolean => hand?.isScrolling() ?? false
  const isPinned = (): boolean => props.follow && !userScrolling()
  const readingTop = (): number => placement?.readingTop() ?? 0

  /* Which rows are drawn: a view above, the view itself and a view below, and what the selection needs. */

  function rowsAt(top: number, isCopying = false): readonly DrawnRow[] {
    const { items } = props
    const { heights } = rows
    const first = Math.max(0, heights.at(top - viewHeight))
    const end = Math.min(items.length, heights.at(top + 2 * viewHeight) + 2)
    return rowsToDraw({ first, end }, selectedRows(view.value, items), isCopying, items, heights)
  }

  function draw(top: number, isCopying = false): void {
    const before = drawnRows.value
    const chosen = rowsAt(top, isCopying)
    if (areSameRows(chosen, before)) return
    const near = chosen.filter((one) => one.top === null)
    const first = near[0]?.row ?? 0
    const end = (near.at(-1)?.row ?? -1) + 1
    if (first !== drawn.first || end !== drawn.end) {
      Object.assign(drawn, { first, end })
      diagnostics.windowChanged()
    }
    drawnRows.value = chosen
    const known = new Set(before.map(({ paragraph }) => paragraph))
    for (const { paragraph } of chosen) if (!known.has(paragraph)) unmeasured.add(paragraph)
  }

  /** Where the reader's place has gone in a changed list: near enough to draw it, the rest is measured. */
  function locateReader(isRebuilt: boolean): number {
    const { items } = props
    for (const { paragraphId, rowTop, text } of placement?.anchors ?? []) {
      const known = drawnRows.value.find(({ paragraph }) => paragraph.id === paragraphId)?.row ?? -1
      if (!isRebuilt && items[known]?.id === paragraphId) return rows.heights.prefix(known) - rowTop
      const row = items.findLastIndex(({ id, sentences }) =>
        text ? sentences.some(({ key }) => text.name.endsWith(key)) : id === paragraphId,
      )
      if (row >= 0) return rows.heights.prefix(row) - (text?.top ?? rowTop)
    }
    return readingTop()
  }

  /* When places are put right: before the next paint after any change. */

  function settle(cause: keyof typeof PLACED_BY = 'frame'): void {
    if (!view.value || !placement || !isUiForeground.value) return
    viewHeight = view.value.clientHeight || viewHeight
    mustSettle = false
    measureRows(view.value)
    const { pinned, held } = PLACED_BY[cause]
    if (!isPinned()) placement.hold(userScrolling(), held)
    else if (now() >= glideUntil) placement.pin(pinned)
    if (placement.isGliding()) glideFrame ||= requestAnimationFrame(glideOn)
  }

  function glideOn(): void {
    glideFrame = 0
    settle()
  }

  /** What belongs to a new picture, once a frame. */
  function schedule(settleFirst = true): void {
    mustSettle ||= settleFirst
    if (frame || !placement || !isUiForeground.value) return
    frame = requestAnimationFrame(() => {
      frame = 0
      if (mustSettle) settle()
      draw(readingTop())
      diagnostics.sample('settle')
      realtimeObservation.progress('rendered')
      captionLatencyProbe.markRendered()
    })
  }

  /** A row that leaves the page next must be counted with the height that it has now. */
  function measureRows(element: HTMLElement): void {
    const before = rows.total
    let changed = 0
    let largest = { row: 0, from: 0, to: 0 }
    for (const [at, { row, paragraph }] of drawnRows.value.entries()) {
      if (!unmeasured.has(paragraph)) continue
      // The first child stands for the rows above.
      const to = element.children[at + 1]?.getBoundingClientRect().height ?? 0
      const from = rows.heights.values[row]!
      if (rows.measure(row, paragraph, to) === 0) continue
      changed += 1
      if (Math.abs(to - from) > Math.abs(largest.to - largest.from)) largest = { row, from, to }
    }
    unmeasured.clear()
    if (changed === 0) return
    if (changed > LIVE_ROWS) placement?.forgetEnd()
    record(ScrollAction.LARGEST_CORRECTION, largest.row, largest.from, largest.to, props.version)
    record(ScrollAction.HEIGHTS_CORRECTED, before, rows.total, changed, Math.abs(largest.to - largest.from))
  }

  /**
   * The browser has laid the page out and not painted it yet, so what grew without a new version of the
   * list is put right in time. Adding rows has to wait for the next frame.
   */
  const rowSizes = new ResizeObserver((entries) => {
    for (const { target, borderBoxSize } of entries) {
      const row = Number((target as HTMLElement).dataset.transcriptRow)
      const known = rows.heights.values[row]
      const hasChanged =
        known === undefined || Math.abs(borderBoxSize[0]!.blockSize - known) > HEIGHT_TOLERANCE_PX
      if (hasChanged && props.items[row]) unmeasured.add(props.items[row])
    }
    if (unmeasured.size === 0) return
    settle('sizes')
    if (!areSameRows(rowsAt(readingTop()), drawnRows.value)) schedule()
  })

  const viewSize = new ResizeObserver(([entry]) => {
    viewWidth = view.value!.clientWidth
    record(ScrollAction.CONTAINER_RESIZED, entry?.contentRect.width, entry?.contentRect.height)
    placement?.forgetEnd()
    placement?.viewMoved(takeViewMove?.() ?? 0)
    settle('sizes')
    schedule()
  })

  function reportReveal(): void {
    const { revealedAt, items } = props
    if (revealedAt === undefined || props.follow || document.hidden || !isUiForeground.value) return
    const reading = rows.heights.at(readingTop())
    if (revealedAt >= reading) return
    events.historicalReveal({
      revealed_index: revealedAt,
      reading_index: reading,
      visible_rows: items.length,
    })
  }

  function checkAway(): void {
    const element = view.value
    if (element && element.scrollTop < gestureTop - AWAY_PX) events.userScrollAway()
  }

  function onScroll(): void {
    if (!placement || !isUiForeground.value) return
    // Laid out for a new size, the text was moved by the browser. `viewSize` hears of it next and puts it right.
    const { clientWidth, clientHeight } = view.value!
    if (clientWidth !== viewWidth || clientHeight !== viewHeight) return
    if (placement.wasMovedByReader() && now() >= glideUntil) {
      placement.remember()
      if (userScrolling()) {
        hand?.moved()
        checkAway()
      } else if (props.follow && placement.isAboveEnd(AWAY_PX)) events.userScrollAway()
    }
    diagnostics.sample('scroll')
    draw(readingTop())
  }

  /** Whoever marks words wants to keep them in view, so live text must not carry them off. */
  function onSelection(): void {
    const { isCollapsed = true, anchorNode = null } = document.getSelection() ?? {}
    const isMarked = !isCollapsed && view.value?.contains(anchorNode) === true
    if (isMarked === hasSelection) return
    hasSelection = isMarked
    events.selectionChange(isMarked)
  }

  /** What this draws is in the page before the browser copies, and gone before it paints. */
  function onCopy(): void {
    draw(readingTop(), true)
    schedule(false)
    const isApart = drawnRows.value.some((one) => one.top !== null)
    if (isApart) window.addEventListener('copy', copyWithoutLayout, { once: true })
  }

  provide(ROW_SIZES, rowSizes)

  watch(
    () => [props.version, props.generation] as const,
    ([, generation], before) => {
      const isRebuilt = generation !== before?.[1]
      if (!isRebuilt) reportReveal()
      if (!isPinned() && isUiForeground.value) placement?.noteNeighbours()
      rows.update(props.items, isRebuilt)
      draw(isPinned() ? rows.total - viewHeight : locateReader(isRebuilt))
      schedule(false)
    },
    { immediate: true },
  )

  watch(
    () => props.follow,
    (follow) => {
      record(ScrollAction.FOLLOW_CHANGED, follow ? 1 : 0)
      if (!follow && placement?.anchors.length === 0) placement.remember()
      schedule()
    },
  )

  watch(isUiForeground, (isForeground) => {
    placement?.forgetEnd()
    if (isForeground) schedule()
  })

  onMounted(() => {
    const element = view.value!
    placement = createPlacement({
      view: element,
      above: above.value!,
      below: below.value!,
      rows,
      drawn,
      record: (kind, before, target, after) => record(kind, before, target, after, props.version),
    })
    hand = createHandScroll({
      view: element,
      begin() {
        gestureTop = placement?.knownTop ?? 0
        glideUntil = -Infinity
        placement?.remember()
      },
      release: checkAway,
      rest: () => schedule(),
      note: diagnostics.input,
    })
    takeViewMove = watchViewPlace(element)
    element.addEventListener('scroll', onScroll, { passive: true })
    document.addEventListener('selectionchange', onSelection)
    window.addEventListener('copy', onCopy, { capture: true })
    viewWidth = element.clientWidth
    viewSize.observe(element)
    placement.placeSpacers()
    settle()
    schedule()
  })

  // Rows measure themselves while they are drawn. The browser must never find the text too short for the
  // view's place meanwhile: it would move the view, and that looks like a reader who scrolls back.
  onBeforeUpdate(() => placement?.placeSpacers())

  // At once, so that whatever comes before the next frame finds the view where it belongs.
  onUpdated(() => {
    settle('version')
    diagnostics.sample('update')
    // Marked words that are replaced take their selection along without an event.
    if (hasSelection) onSelection()
    schedule(false)
  })

  onBeforeUnmount(() => {
    cancelAnimationFrame(frame)
    cancelAnimationFrame(glideFrame)
    view.value?.removeEventListener('scroll', onScroll)
    document.removeEventListener('selectionchange', onSelection)
    window.removeEventListener('copy', onCopy, { capture: true })
    if (hasSelection) events.selectionChange(false)
    hand?.dispose()
    rowSizes.disconnect()
    viewSize.disconnect()
    placement = undefined
  })

  return {
    drawnRows,
    userScrolling,

    /** Ends a movement by hand at once, so that the host may move the view. */
    stopUserScroll(): void {
      hand?.stop()
    },

    /** The host is about to move the view itself, or has just done so. */
    noteScrollRequest(behavior: ScrollBehavior, target?: number, after = false): void {
      const element = view.value
      if (!element) return
      const isSmooth = behavior === 'smooth'
      if (after) return record(ScrollAction.HOST_AFTER, element.scrollTop, isSmooth ? 1 : 0, props.version)
      glideUntil = isSmooth ? now() + GLIDE_MS : -Infinity
      if (isSmooth) setTimeout(() => schedule(), GLIDE_MS)
      const top = target ?? element.scrollHeight
      record(ScrollAction.HOST_BEFORE, element.scrollTop, top, isSmooth ? 1 : 0, props.version)
    },
  }
}

/** What the viewport notes down about itself, for the case that it ever jumps about on its own. */
import { isUiForeground } from '@/core/platform'
import type { MeasuredRows } from './measuredRows'
import {
  createScrollAnomalyDetector,
  type SampleReason,
  ScrollAction,
  type ScrollAnomalyReport,
} from './scrollAnomaly'

/**
 * Held by reference and read anew at each call, so the owner must keep these properties current.
 * While element is null, samples are skipped and a report gives a width of 0.
 */
export interface DiagnosedViewport {
  readonly element: HTMLElement | null
  readonly rows: MeasuredRows
  readonly drawn: Readonly<{ first: number; end: number }>
  readonly props: {
    readonly items: readonly unknown[]
    readonly version: number
    readonly generation: number
    readonly follow: boolean
  }
}

const now = (): number => performance.now()

export function createDiagnostics(
  viewport: DiagnosedViewport,
  report: (details: ScrollAnomalyReport) => void,
) {
  // The three added fields come after the spread, so they win over fields of the same name. They
  // describe the moment of the report, not that of the samples before it.
  const detector = createScrollAnomalyDetector((details) =>
    report({
      ...details,
      viewport_width: viewport.element?.clientWidth ?? 0,
      pixel_ratio: window.devicePixelRatio,
      selection_active: document.getSelection()?.isCollapsed === false ? 1 : 0,
    }),
  )
  const record = (kind: number, a = 0, b = 0, c = 0, d = 0): void => detector.record(now(), kind, a, b, c, d)

  return {
    record,
    input: (kind: number, held: number): void => detector.input(now(), kind, held),

    windowChanged(): void {
      const { drawn, rows } = viewport
      // Both are sums from the height tree, not read from the page: with ten rows of 96 px and
      // rows 2 to 4 drawn, first is 2 and end is 5, which gives 192 above and 480 below.
      const above = rows.heights.prefix(drawn.first)
      const below = rows.total - rows.heights.prefix(drawn.end)
      record(ScrollAction.WINDOW_CHANGED, drawn.first, drawn.end, above, below)
    },

    sample(reason: SampleReason): void {
      const { element, rows, drawn, props } = viewport
      const time = now()
      // Asked before any size is read, because reading scrollTop or scrollHeight can force a
      // layout. The frame carries the same time that was asked about.
      if (!element || !detector.shouldSample(time)) return
      const frame = {
        time,
        top: element.scrollTop,
        height: element.scrollHeight,
        viewport: element.clientHeight,
        width: element.clientWidth,
        start: drawn.first,
        end: drawn.end,
        renderedStart: drawn.first,
        renderedEnd: drawn.end,
        estimate: rows.total,
        rows: props.items.length,
        generation: props.generation,
        version: props.version,
        reason,
      }
      detector.sample(frame, props.follow, !document.hidden && isUiForeground.value)
    },
  }
}

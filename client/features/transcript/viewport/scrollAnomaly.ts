/**
 * Notices when a transcript that follows live text jumps back and forth by itself, which nothing else in
 * the program can see, and reports it with a short trace. At most three reports a run, and no work after.
 */
import { quietly } from '@/core/diagnostics'

export const SCROLL_ANOMALY_REPORT_BUDGET = 3

const SAMPLE_INTERVAL_MS = 16
const INPUT_QUIET_MS = 1000
const WINDOW_MS = 2000
const LAYOUT_WINDOW_MIN_MS = 200
const EPISODE_MIN_MS = 1500
const EPISODE_MIN_REVERSALS = 6
const KEPT_FRAMES = 6
const KEPT_ACTIONS = 16
const TRACE_LENGTH = 480

/** What the viewport did, as numbered in the reports. */
export const ScrollAction = {
  FOLLOW_VERSION: 0,
  FOLLOW_SETTLE: 1,
  HOST_BEFORE: 2,
  HOST_AFTER: 3,
  HEIGHTS_CORRECTED: 4,
  INPUT: 5,
  FOLLOW_CHANGED: 6,
  CONTAINER_RESIZED: 7,
  WINDOW_CHANGED: 8,
  LARGEST_CORRECTION: 9,
  ANCHOR_SETTLED: 10,
  ANCHOR_APPLIED: 11,
  POSITION_KEPT: 12,
} as const

export const ScrollInput = {
  NONE: 0,
  WHEEL: 1,
  POINTER_DOWN: 2,
  POINTER_UP: 3,
  POINTER_CANCEL: 4,
  TOUCH_START: 5,
  TOUCH_END: 6,
  TOUCH_CANCEL: 7,
  KEY_DOWN: 8,
  BLUR: 9,
} as const

/**
 * A report holds the index, not the word: 'settle' is written as 2. Reordering the list would
 * change what such numbers mean.
 */
const REASONS = ['scroll', 'update', 'settle', 'parent-smooth', 'parent-auto'] as const
export type SampleReason = (typeof REASONS)[number]

export interface ScrollFrame {
  /** ms on a clock that never goes back. */
  readonly time: number
  readonly top: number
  readonly height: number
  readonly viewport: number
  readonly width?: number
  readonly start?: number
  readonly end?: number
  readonly renderedStart?: number
  readonly renderedEnd?: number
  readonly estimate: number
  readonly rows: number
  readonly generation: number
  readonly version: number
  readonly reason: SampleReason
}

export type ScrollAnomalyReport = Readonly<Record<string, string | number>>

export interface ScrollAnomalyDetector {
  readonly enabled: boolean
  shouldSample(time: number): boolean
  record(time: number, kind: number, a?: number, b?: number, c?: number, d?: number): void
  input(time: number, kind?: number, held?: number): void
  sample(frame: ScrollFrame, follow: boolean, visible: boolean): void
}

/**
 * Shared by all detectors of the module: `reports` is one budget for them together and never
 * falls, `viewports` gives each detector an id of its own.
 */
let reports = 0
let viewports = 0

/** Rows of whole numbers as text; the oldest go when it gets too long. */
export function compactDiagnosticRows(rows: readonly (readonly number[])[]): string {
  const texts = rows.map((row) => row.map(Math.round).join(','))
  // Whole rows go, never part of one, so the columns stay readable. A single row longer than the
  // limit goes too and leaves an empty string.
  while (texts.length > 0 && texts.join(';').length > TRACE_LENGTH) texts.shift()
  return texts.join(';')
}

/** Counts how often a value turns round by more than a threshold. */
class Reversals {
  count = 0
  /**
   * 0 until the first movement beyond the threshold, then -1 or 1.
   */
  private direction = 0
  private anchor = 0

  restart(value: number): void {
    this.count = 0
    this.direction = 0
    this.anchor = value
  }

  /** True when this value is another turn. */
  add(value: number, threshold: number): boolean {
    const distance = value - this.anchor
    // Further movement the same way takes the anchor along, however small it is, so the next turn
    // is measured from the furthest point. With a threshold of 150, after 0, -200, -250 a value of
    // -120 is 130 away and ignored, while -90 is 160 away and counts.
    if (this.direction !== 0 && Math.sign(distance) === this.direction) {
      this.anchor = value
      return false
    }
    if (Math.abs(distance) < threshold) return false
    // The first movement merely sets the direction. It takes a second one, back again, to make a
    // turn.
    const turned = this.direction !== 0
    if (turned) this.count += 1
    this.direction = Math.sign(distance)
    this.anchor = value
    return turned
  }
}

type SequencedFrame = ScrollFrame & { readonly sequence: number }

/**
 * Turns are counted in windows of at most 2000 ms. A window with two of them triggers, and
 * triggers that follow each other closely form an episode. The callback hears of an episode once,
 * when it has lasted 1500 ms and gathered six turns.
 */
export function createScrollAnomalyDetector(
  report: (details: ScrollAnomalyReport) => void,
): ScrollAnomalyDetector {
  const viewportId = (viewports += 1)
  const actions: number[][] = []
  let sequence = 0
  let frames: SequencedFrame[] = []
  let lastSample = -Infinity
  const lastInput = { time: -Infinity, kind: 0, held: 0 }
  let windowStart = 0
  const scroll = new Reversals()
  const height = new Reversals()
  let generation: number | undefined
  let version: number | undefined
  const episode = { id: 0, start: 0, lastTrigger: -Infinity, generation: -1, reversals: 0, reported: false }

  const isEnabled = (): boolean => reports < SCROLL_ANOMALY_REPORT_BUDGET

  // Without frames the next accepted sample opens a new window, and without a last trigger the
  // next finding opens a new episode, which may be reported again.
  function endEpisode(): void {
    frames = []
    episode.lastTrigger = -Infinity
  }

  function record(time: number, kind: number, a = 0, b = 0, c = 0, d = 0): void {
    if (!isEnabled()) return
    sequence += 1
    // Times are kept as given and made relative when a report is written. The sequence number also
    // goes into the frames, which shows the actions that came before each of them.
    actions.push([time, sequence, kind, a, b, c, d])
    if (actions.length > KEPT_ACTIONS) actions.shift()
  }

  function sample(frame: ScrollFrame, follow: boolean, visible: boolean): void {
    const { time } = frame
    if (!isEnabled() || time - lastSample < SAMPLE_INTERVAL_MS) return
    lastSample = time
    // Input that is held, or ended less than 1000 ms ago, explains a movement, so it must not
    // count. The -Infinity of a view without input passes this test.
    if (!visible || !follow || frame.rows === 0 || lastInput.held || time < lastInput.time + INPUT_QUIET_MS) {
      return endEpisode()
    }
    // Distance from the end of the text: 0 at the end, negative above it. Text that grows while
    // the view keeps up leaves it unchanged.
    const position = frame.top - (frame.height - frame.viewport)
    if (frames.length === 0 || time - windowStart > WINDOW_MS || frame.generation !== generation) {
      frames = []
      windowStart = time
      scroll.restart(position)
      height.restart(frame.height)
    }
    generation = frame.generation
    // A new version may change the height; only what swings within one version is an anomaly.
    if (frame.version !== version) height.restart(frame.height)
    version = frame.version
    frames.push({ ...frame, sequence })
    if (frames.length > KEPT_FRAMES) frames.shift()

    // Both limits grow with the view and have a floor: a height of 1000 gives 150 for the position
    // and 300 for the text, a height of 400 gives 96 and 160.
    const threshold = Math.max(96, 0.15 * frame.viewport)
    scroll.add(position, threshold)
    const heightTurned = height.add(frame.height, Math.max(160, 0.3 * frame.viewport))
    // Asks for a turn in this very sample, so a height that swung earlier and now rests does not
    // trigger.
    const isLayout = heightTurned && height.count >= 2 && time - windowStart >= LAYOUT_WINDOW_MIN_MS
    if (scroll.count >= 2 || isLayout) trigger(frame, isLayout, threshold)
  }

  function trigger(frame: ScrollFrame, isLayout: boolean, threshold: number): void {
    const { time } = frame
    if (time - episode.lastTrigger > WINDOW_MS || frame.generation !== episode.generation) {
      // The episode starts with the window that led to it, so the time in which its first turns
      // were counted belongs to its length.
      Object.assign(episode, { id: episode.id + 1, start: windowStart, reversals: 0, reported: false })
    }
    episode.lastTrigger = time
    episode.generation = frame.generation
    // Clearing `frames` below makes the next sample restart both counters, so no turn is added
    // twice. With a jump every 100 ms, triggers come at 300, 700, 1100 and 1500 ms and bring two
    // turns each. At 1100 ms there are six, but the episode is too short; at 1500 ms it is
    // reported with eight.
    episode.reversals += Math.max(scroll.count, height.count)
    const isSustained = time - episode.start >= EPISODE_MIN_MS && episode.reversals >= EPISODE_MIN_REVERSALS
    const trace = frames
    frames = []
    if (episode.reported || !isSustained) return

    episode.reported = true
    // Counted before the callback runs, so the first report already says that two remain, and a
    // callback that throws has still used its share.
    reports += 1
    report({
      scroll_schema: 3,
      scroll_reason: isLayout ? 'layout_height_reversal' : 'repeated_reversal',
      frames: compactDiagnosticRows(trace.map((one) => toRow(one, time))),
      actions: compactDiagnosticRows(actions.map(([at, ...rest]) => [at! - time, ...rest])),
      viewport_id: viewportId,
      episode_id: episode.id,
      anomaly_stage: 'sustained',
      episode_ms: Math.round(time - episode.start),
      reversal_count: episode.reversals,
      budget_remaining: SCROLL_ANOMALY_REPORT_BUDGET - reports,
      last_input_kind: lastInput.kind,
      last_input_ms: Number.isFinite(lastInput.time) ? Math.round(time - lastInput.time) : -1,
      held_input: lastInput.held,
      action_sequence: sequence,
      viewport_height: frame.viewport,
      reversal_threshold: Math.round(threshold),
    })
  }

  return {
    get enabled() {
      return isEnabled()
    },
    shouldSample: (time) => isEnabled() && time - lastSample >= SAMPLE_INTERVAL_MS,
    record,
    // Without `held` the former state stays, so a wheel during a held pointer does not release it.
    // Recorded actions survive the input, though the frames are dropped.
    input(time, kind = 0, held = lastInput.held) {
      Object.assign(lastInput, { time, kind, held })
      endEpisode()
      record(time, ScrollAction.INPUT, kind, held)
    },
    sample: (...args) => quietly(() => sample(...args), undefined),
  }
}

/**
 * Columns are told apart by position alone. Times are zero or negative, counted back from the
 * report; a missing width becomes 0, a missing row bound -1.
 */
const toRow = (frame: SequencedFrame, now: number): number[] => [
  frame.time - now,
  frame.top,
  frame.height,
  frame.estimate,
  frame.rows,
  frame.generation,
  frame.version,
  REASONS.indexOf(frame.reason),
  frame.viewport,
  frame.width ?? 0,
  frame.start ?? -1,
  frame.end ?? -1,
  frame.renderedStart ?? -1,
  frame.renderedEnd ?? -1,
  frame.sequence,
]

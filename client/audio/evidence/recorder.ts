/**
 * Flight record of the store's source operations. A window opened around a recovery collects every
 * row noted meanwhile; finished, it goes to monitoring as one small report. Nothing here ever fails
 * its caller, and no stream or error is held by it.
 */
import { getCurrentScope, onScopeDispose } from 'vue'
import { getArmsDiagnosticIdentity } from '@/core/diagnostics'
import { isApp } from '@/core/platform'
import { nameOf } from '../failures'
import type { ResumeEvidence } from '../members'
import { createReportQueue } from './reportQueue'
import { RESUME_EVIDENCE_EVENTS, errorPosition, wordPosition, type EvidenceEvent } from './vocabulary'

const EVIDENCE_MAX_AGE_MS = 30 * 60_000
const HISTORY_ROWS = 16
/**
 * Rows of the last notable operation, kept apart so that a flood of later notes can't push them
 * out of the history.
 */
const FOCUS_ROWS = 8
const WINDOW_ROWS = 48
/**
 * The first rows of a window, which are passed over when a full window has to lose one.
 */
const WINDOW_HEAD_ROWS = 16
const OPEN_WINDOWS = 4
const REPORT_LIMITS = { other: 4, failure: 20 }
const REPORT_CHARACTERS = 3840

const FOCUS_EVENTS = new Set<EvidenceEvent>([
  'switch_failed',
  'switch_ready',
  'preference_off',
  'cleanup',
  'initialize_failed',
  'prepare_result',
  'prepare_commit',
  'prepare_discard',
  'prepare_pending',
])
const PREPARE_EVENTS = new Set<EvidenceEvent>([
  'prepare_begin',
  'prepare_result',
  'prepare_pending',
  'prepare_commit',
  'prepare_discard',
])

/** Tells the prepare windows of this page from those of others. */
const evidencePageTag = Math.random().toString(36).slice(2, 10)

/** sequence, time, event, operation, word, state 1, state 2, error, context, extra */
type EvidenceRow = number[]
/**
 * Positions in a row; they must keep to the order in which note builds it.
 */
const SEQUENCE = 0
const TIME = 1
const EVENT = 2
const OPERATION = 3

interface EvidenceWindow {
  id: string
  context: number
  trigger: string
  at: number
  rows: EvidenceRow[]
  /**
   * Rows removed from this window, whether because it was full or because the report was too long.
   */
  lost: number
  /**
   * Sequence numbers of rows that trimming passes over.
   */
  pinned: Set<number>
  fault: boolean
  captureFault: boolean
}

export interface EvidenceNote {
  operation?: number
  word?: string
  error?: unknown
  context?: number
  extra?: number
}

export interface EvidenceRecorder {
  note(event: EvidenceEvent, note?: EvidenceNote): void
  nextOperation(): number
  /** The first word remembered for an error stays. */
  rememberError(error: unknown, word: string): void
  /** Lets an error that replaces another one carry the other's code and word. */
  copyError<T extends object>(from: unknown, to: T): T
  begin(id: string | number, trigger?: string): ResumeEvidence
}

export function createWebAudioResumeEvidence(stateWords: () => [number, number]): EvidenceRecorder {
  const queue = createReportQueue()
  // Weak keys let an error be collected as usual; what is stored is just its code and word.
  const codes = new WeakMap<object, number>()
  const words = new WeakMap<object, string>()
  const windows = new Set<EvidenceWindow>()
  // These counts, like suppressed and sequence, go on when the identity changes; the limits hold
  // for the recorder's whole life.
  const sent = { other: 0, failure: 0 }
  let owner: string | null = null
  let history: EvidenceRow[] = []
  let focus: EvidenceRow[] = []
  let historyDropped = 0
  let sequence = 0
  let operations = 0
  let suppressed = 0

  /** Evidence belongs to whoever is signed in; phones have records of their own. */
  function isActive(): boolean {
    if (isApp()) return false
    const current = getArmsDiagnosticIdentity() ?? ''
    // The owner starts as null and a missing identity counts as an empty string, so the first call
    // passes through here too. Later, any change drops rows, open windows and queued reports
    // before something new is noted.
    if (current !== owner) {
      owner = current
      history = []
      focus = []
      historyDropped = 0
      windows.clear()
      queue.clear()
    }
    return true
  }

  const isYoung = (row: EvidenceRow, now: number): boolean => row[TIME]! >= now - EVIDENCE_MAX_AGE_MS

  function codeOf(error: unknown): number {
    if (error === undefined || error === null) return 0
    // A code copied from a replaced error goes before the error's own name.
    return (typeof error === 'object' ? codes.get(error) : undefined) ?? errorPosition(nameOf(error))
  }

  function note(event: EvidenceEvent, details: EvidenceNote = {}): void {
    if (!isActive()) return
    const { operation = 0, word = 'unknown', error, context = 0, extra = -1 } = details
    // Only the general word "capture" gives way to a remembered one; a more exact word from the
    // caller stands.
    const remembered = word === 'capture' && isObject(error) ? words.get(error) : undefined
    const now = Date.now()
    const row: EvidenceRow = [
      ++sequence,
      now,
      RESUME_EVIDENCE_EVENTS.indexOf(event),
      operation,
      wordPosition(remembered ?? word),
      ...stateWords(),
      codeOf(error),
      context,
      extra,
    ]

    const young = history.filter((old) => isYoung(old, now))
    // The count covers rows lost to age here and to the length limit below.
    historyDropped += history.length - young.length
    history = [...young, row]
    focus = focus.filter((old) => isYoung(old, now))
    if (FOCUS_EVENTS.has(event)) {
      // Operation 0 means none, so such an event brings just its own row into focus. Otherwise
      // earlier rows of the same operation come along, the latest eight at most.
      const related = history.filter(
        (old) => old === row || (operation !== 0 && old[OPERATION] === operation),
      )
      focus = related.slice(-FOCUS_ROWS)
    }
    // Each note adds one row, so removing one is enough to keep the limit.
    if (history.length > HISTORY_ROWS) {
      history.shift()
      historyDropped += 1
    }
    for (const open of windows) {
      // A window open for more than 30 minutes is given up; finishing it later sends nothing.
      if (open.at < now - EVIDENCE_MAX_AGE_MS) windows.delete(open)
      else addToWindow(open, row, event, operation, context)
    }
  }

  function nextOperation(): number {
    return ++operations
  }

  function begin(id: string | number, trigger = 'resume'): ResumeEvidence {
    // Contexts and operations share one counter, so their numbers never coincide. The number is
    // drawn before anything can fail, and the caller gets one even if no window opens.
    const context = nextOperation()
    let opened: EvidenceWindow | null = null
    quietly(() => {
      if (!isActive()) return
      // Noted before the new window exists, this row reaches it through the history, and the
      // windows already open directly.
      note('resume_begin', { operation: context })
      if (windows.size >= OPEN_WINDOWS) {
        suppressed += 1
        return
      }
      // A row can be in both lists. With 3 and 4 in focus and 4 and 5 in the history, the window
      // starts with 3, 4, 5 in the order they were noted.
      const rows = [...new Set([...focus, ...history])].sort((a, b) => a[SEQUENCE]! - b[SEQUENCE]!)
      opened = {
        id: trigger === 'microphone_prepare' ? `${evidencePageTag}-${id}` : String(id),
        context,
        trigger,
        at: Date.now(),
        rows,
        lost: 0,
        pinned: new Set(focus.map((row) => row[SEQUENCE]!)),
        fault: false,
        captureFault: false,
      }
      windows.add(opened)
    })
    // If no window was opened, opened is still null and finish does nothing.
    return { context, finish: (outcome) => quietly(() => opened && finish(opened, outcome)) }
  }

  function finish(open: EvidenceWindow, outcome: string): void {
    // An identity change empties the set, so a window of the old owner ends here too.
    if (!isActive() || !windows.delete(open)) return
    // Every outcome but "failure" is counted and reported as "other".
    const kind = outcome === 'failure' ? 'failure' : 'other'
    if (sent[kind] >= REPORT_LIMITS[kind]) {
      suppressed += 1
      return
    }
    const end = RESUME_EVIDENCE_EVENTS.indexOf('resume_end')
    // The end goes straight into this window and not through note, so it stays out of the history
    // and of other windows and can't cause a row to be trimmed.
    open.rows.push([++sequence, Date.now(), end, 0, 0, ...stateWords(), 0])
    // Counted before encoding, so remaining tells what is left after this report: 19 for the first
    // failure.
    sent[kind] += 1
    const text = encodeReport(open, kind, REPORT_LIMITS[kind] - sent[kind])
    if (!queue.add(text, kind === 'failure')) suppressed += 1
  }

  function encodeReport(open: EvidenceWindow, outcome: string, remaining: number): string {
    // The rows are copied with times relative to the opening, so a row noted 40 ms earlier gets
    // -40. Removing some below leaves the window's own rows alone.
    const rows = open.rows.map((row) => row.map((value, field) => (field === TIME ? value - open.at : value)))
    for (;;) {
      const text = JSON.stringify({
        v: 1,
        resume: open.id,
        context: open.context,
        trigger: open.trigger,
        at: open.at,
        outcome,
        history_dropped: historyDropped,
        lost: open.lost,
        suppressed,
        remaining,
        rows,
      })
      // Two rows are the least that is sent, even if the text is still too long.
      if (text.length <= REPORT_CHARACTERS || rows.length <= 2) return text
      // The oldest unpinned row between the first and the last goes, one for each round, and the
      // text is built anew with the higher lost count. If all of them are pinned, the long text is
      // sent as it is.
      const spare = rows.findIndex(
        (row, index) => index > 0 && index < rows.length - 1 && !open.pinned.has(row[SEQUENCE]!),
      )
      if (spare === -1) return text
      rows.splice(spare, 1)
      open.lost += 1
    }
  }

  // isActive goes first because it empties the queue if the identity has changed, so reports of
  // the former one aren't sent.
  const flush = (): void => quietly(() => isActive() && queue.flush())
  window.addEventListener('online', flush)
  // Created outside an effect scope, the recorder keeps listening for as long as the page lives.
  if (getCurrentScope()) onScopeDispose(() => window.removeEventListener('online', flush))

  return {
    note: (event, details) => quietly(() => note(event, details)),
    nextOperation,
    rememberError(error, word) {
      if (isObject(error) && !words.has(error)) words.set(error, word)
    },
    copyError(from, to) {
      // codeOf looks at copied codes first, so the original code survives several replacements in
      // a row.
      codes.set(to, codeOf(from))
      // Without a remembered word the new error gets the general one, and rememberError can't
      // change it afterwards.
      if (isObject(from)) words.set(to, words.get(from) ?? 'capture')
      return to
    },
    begin,
  }
}

function addToWindow(
  open: EvidenceWindow,
  row: EvidenceRow,
  event: EvidenceEvent,
  operation: number,
  context: number,
): void {
  const pin = (pinned: EvidenceRow | undefined): void => {
    if (pinned) open.pinned.add(pinned[SEQUENCE]!)
  }
  const is = (name: EvidenceEvent) => (old: EvidenceRow) =>
    old[EVENT] === RESUME_EVIDENCE_EVENTS.indexOf(name)
  // The row has to be in before the pinning, which searches these rows and may need to find it.
  open.rows.push(row)

  // Only the first failure of the window pins its operation's rows, along with the earliest
  // validate row; later failures can be trimmed.
  if (event === 'switch_failed' && !open.fault) {
    open.fault = true
    if (operation !== 0) open.rows.filter((old) => old[OPERATION] === operation).forEach(pin)
    pin(open.rows.find(is('validate')))
  }
  if (event === 'capture_failed' && !open.captureFault) {
    open.captureFault = true
    pin(row)
    const isRequest = is('capture_request')
    // The latest request of the same operation is the one that this failure answers.
    pin(open.rows.findLast((old) => old[OPERATION] === operation && isRequest(old)))
  }
  // Prepare steps of other contexts are collected too, but don't get this protection.
  if (PREPARE_EVENTS.has(event) && context === open.context) pin(row)

  if (open.rows.length > WINDOW_ROWS) {
    // At 49 rows the first unpinned one from index 16 on is removed. If there is none, findIndex
    // gives -1 and the very first row goes, so the window never stays above 48 here.
    const spare = open.rows.findIndex(
      (old, index) => index >= WINDOW_HEAD_ROWS && !open.pinned.has(old[SEQUENCE]!),
    )
    open.rows.splice(Math.max(0, spare), 1)
    open.lost += 1
  }
}

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null

/** Evidence must never disturb what it describes. */
function quietly(step: () => unknown): void {
  try {
    step()
  } catch (error) {
    console.debug('[AudioStream] evidence was not kept:', error)
  }
}

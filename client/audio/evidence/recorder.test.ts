/*
 * Checks the evidence recorder from its notes to the reports it hands to monitoring. Monitoring,
 * identity, clock and network state are faked, and every test gets a new recorder whose state
 * words are fixed at 5 and 6. The helpers join the slices of each sent event back into one report
 * and turn its numeric rows into event names and words. The tests cover the contents of a window,
 * its trimming, changes of identity, the limits on reports, the wait for the network and errors
 * inside the recorder.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { getArmsDiagnosticIdentity, trackArmsCustomEvent } from '@/core/diagnostics'
import { createWebAudioResumeEvidence, type EvidenceRecorder } from './recorder'
import { RESUME_EVIDENCE_EVENTS, RESUME_EVIDENCE_WORDS, type EvidenceEvent } from './vocabulary'

vi.mock('@/core/diagnostics', () => ({
  getArmsDiagnosticIdentity: vi.fn(),
  trackArmsCustomEvent: vi.fn(),
}))

const online = vi.spyOn(navigator, 'onLine', 'get')
let recorder: EvidenceRecorder

interface Report {
  resume: string
  context: number
  outcome: string
  remaining: number
  lost: number
  suppressed: number
  rows: number[][]
}

const sentReports = (): Report[] =>
  vi.mocked(trackArmsCustomEvent).mock.calls.map(([, { parts, ...slices }]) => {
    // One report may travel as several properties. Their number must match parts, and joined in
    // their order they must give valid JSON.
    expect(Object.keys(slices)).toHaveLength(parts as number)
    return JSON.parse(Object.values(slices).join('')) as Report
  })

/**
 * Rows hold positions in the vocabulary: index 2 is the event, index 4 the word.
 */
const eventsOf = (report: Report): EvidenceEvent[] =>
  report.rows.map((row) => RESUME_EVIDENCE_EVENTS[row[2]!]!)
const wordsOf = (report: Report): string[] => report.rows.map((row) => RESUME_EVIDENCE_WORDS[row[4]!]!)

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 })
  vi.mocked(trackArmsCustomEvent).mockReset().mockReturnValue(true)
  vi.mocked(getArmsDiagnosticIdentity).mockReturnValue('global:me')
  online.mockReturnValue(true)
  recorder = createWebAudioResumeEvidence(() => [5, 6])
})
afterEach(() => vi.useRealTimers())

describe('a window', () => {
  it('reports what was noted before and while it was open, with times from its start', () => {
    recorder.note('device_change', { word: 'device_change' })
    vi.advanceTimersByTime(40)
    const window = recorder.begin('attempt')
    vi.advanceTimersByTime(100)
    const cause = new DOMException('busy', 'NotReadableError')
    recorder.rememberError(cause, 'capture_microphone')
    // The new error carries the code and the word of the first, so the row shows both although
    // another error is noted.
    const shown = recorder.copyError(cause, new Error('for the user'))
    recorder.note('switch_failed', { operation: 9, word: 'capture', error: shown, context: 3 })
    window.finish('failure')
    // The second finish must send nothing, as the window is closed already.
    window.finish('failure')

    const [report, ...more] = sentReports()
    expect(more).toEqual([])
    expect(report).toMatchObject({
      resume: 'attempt',
      context: window.context,
      outcome: 'failure',
      remaining: 19,
    })
    expect(eventsOf(report!)).toEqual(['device_change', 'resume_begin', 'switch_failed', 'resume_end'])
    // Third row, 100 ms after the start, operation 9. The general word "capture" has been replaced
    // by the remembered "capture_microphone"; then come state words 5 and 6, the error's code,
    // context 3 and -1 for no extra.
    expect(report!.rows[2]).toEqual([3, 100, 12, 9, 26, 5, 6, 5, 3, -1])
    // The first note came 40 ms before the window opened, so its time is negative.
    expect(report!.rows.map((row) => row[1])).toEqual([-40, 0, 100, 100])
  })

  it('keeps its beginning, its failed operation and its end when it grows too long', () => {
    const window = recorder.begin(1)
    // These rows fill the window past its protected head, so that the failed operation lies where
    // rows are removed.
    for (let i = 0; i < 20; i++) recorder.note('queued', { operation: 100 + i })
    recorder.note('capture_request', { operation: 7, word: 'capture_microphone' })
    recorder.note('switch_failed', { operation: 7, word: 'pipeline' })
    for (let i = 0; i < 60; i++) recorder.note('validate', { word: 'valid' })
    window.finish('other')

    const [report] = sentReports()
    expect(JSON.stringify(report).length).toBeLessThanOrEqual(3840)
    expect(eventsOf(report!)[0]).toBe('resume_begin')
    expect(wordsOf(report!)).toEqual(expect.arrayContaining(['capture_microphone', 'pipeline']))
    expect(eventsOf(report!).at(-1)).toBe('resume_end')
    // All rows are accounted for, kept or lost: 1 begin + 20 queued + 1 request + 1 failure + 60
    // validate + 1 end = 84.
    expect(report!.lost + report!.rows.length).toBe(84)
  })

  it('dies with the identity that it was opened under', () => {
    const window = recorder.begin(1)
    vi.mocked(getArmsDiagnosticIdentity).mockReturnValue('cn:other')
    // Finishing notices the changed identity, which empties the set of windows, so nothing is
    // sent. The window begun next belongs to the new identity and is reported.
    window.finish('failure')
    recorder.begin(2).finish('failure')
    expect(sentReports().map(({ resume }) => resume)).toEqual(['2'])
  })
})

it('opens four windows and sends four harmless reports a page, but twenty failures', () => {
  // Four windows fit; the fifth is refused and counted as suppressed, and its finish does nothing.
  const windows = Array.from({ length: 5 }, (_, index) => recorder.begin(index))
  for (const window of windows) window.finish('other')
  // Now a window is free, but the four harmless reports are used up, which makes the second
  // suppressed one.
  recorder.begin('fifth').finish('other')
  for (let i = 0; i < 21; i++) recorder.begin(`failure ${i}`).finish('failure')

  const reports = sentReports()
  expect(reports.filter(({ outcome }) => outcome === 'other').map(({ remaining }) => remaining)).toEqual([
    3, 2, 1, 0,
  ])
  expect(reports.filter(({ outcome }) => outcome === 'failure')).toHaveLength(20)
  // The 21st failure is suppressed as well, but no later report is left to tell of it, so the last
  // one sent still says 2.
  expect(reports.at(-1)!.suppressed).toBe(2)
})

it('waits for the network, and lets failures go first when the queue is full', () => {
  online.mockReturnValue(false)
  for (const id of ['a', 'b', 'c', 'd']) recorder.begin(id).finish('failure')
  recorder.begin('harmless').finish('other')
  recorder.begin('e').finish('failure')
  expect(trackArmsCustomEvent).not.toHaveBeenCalled()

  online.mockReturnValue(true)
  window.dispatchEvent(new Event('online'))
  // Four of the six reports are left: the harmless one is missing, and so is "b", while the late
  // failure "e" got in.
  expect(sentReports().map(({ resume }) => resume)).toEqual(['a', 'c', 'd', 'e'])
})

it('never disturbs what it describes', () => {
  // The state is read for every row, so both the note and the opening of the window fail inside.
  // begin must still return a handle that can be finished.
  const broken = createWebAudioResumeEvidence(() => {
    throw new Error('no state')
  })
  expect(() => {
    broken.note('cleanup')
    broken.begin(1).finish('failure')
  }).not.toThrow()
})

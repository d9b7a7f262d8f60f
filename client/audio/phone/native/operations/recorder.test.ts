/*
 * Drives the real recorder, filters and packing with a fake clock, and replaces only the sending
 * and, in most cases, the context. What would be sent is put together again from its text parts
 * and collected in `sent`, so expectations are about whole reports rather than their packed form.
 * Each test starts with an empty list and a new recorder with its own budget; a test that needs
 * other options calls `create` again, which drops what the first one gathered.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createObservationRateLimiter } from '@/core/diagnostics'
import { nativeError } from '../../../../../local/phone/fakePlugin'
import type { AudioOperationRecord, AudioOperationRecorder } from '../../types'
import type { Fields } from '../fields'
import { createAudioOperationRecorder } from './recorder'
import { packOperationReport } from './report'
import { sanitizeAndroidAudioSnapshot, sanitizeIosAudioSnapshot } from './snapshotFilters'

let sent: Fields[] = []
let recorder: AudioOperationRecorder

/**
 * Reverses the packing: joins a0, a1 and so on up to `parts` and parses the result. With a part
 * missing, the joined text would no longer be the JSON that was split.
 */
const read = ({ parts, ...texts }: Fields): Fields =>
  JSON.parse(Array.from({ length: Number(parts) }, (_, index) => texts[`a${index}`]).join(''))
const last = (): Fields => sent.at(-1) ?? {}

/**
 * The budget is made anew for each recorder. With the shared default one, reports sent by one test
 * would use up what the next may send.
 */
function create(options: Partial<Parameters<typeof createAudioOperationRecorder>[0]> = {}): void {
  sent = []
  recorder = createAudioOperationRecorder({
    send: (report) => sent.push(read(report)),
    filterSnapshot: sanitizeIosAudioSnapshot,
    budget: createObservationRateLimiter(),
    readContext: () => ({ attempt_id: 'a1' }),
    ...options,
  })
}

/**
 * An answer that is an Error stands for a failed call, anything else for a successful one. Without
 * a record the call belongs to no operation.
 */
function call(record: AudioOperationRecord | undefined, answer: unknown, method = 'startCapture'): void {
  recorder.native(record, { method, queueMs: 5, runMs: 7, answer, failed: answer instanceof Error })
}

beforeEach(() => {
  // Date stands still as well as the timers, which is why the stalled operation below can expect
  // exactly 10,000 ms.
  vi.useFakeTimers()
  create()
})
afterEach(() => vi.useRealTimers())

describe('an operation', () => {
  it('is reported with its states and the calls that tell most', () => {
    const record = recorder.begin('microphone_on', { microphone: false, device: 'NO_DEVICE' })
    // Five calls for three places. The failing startCapture takes the middle one from play, and
    // stopCapture then takes the last, so getDevices, startCapture and stopCapture remain.
    const answers = [{}, {}, {}, nativeError('native_audio_capture_failed'), {}]
    for (const [index, answer] of answers.entries()) {
      call(record, answer, ['getDevices', 'play', 'play', 'startCapture', 'stopCapture'][index])
    }
    recorder.finish(record, { microphone: true, device: 'READY' })
    // The second finish finds no pending operation, so there is still one report and one success
    // in the counts.
    recorder.finish(record, {})
    expect(sent).toHaveLength(1)
    expect(last()).toMatchObject({
      v: 2,
      kind: 'action',
      ok: true,
      before: { microphone: false, device: 'NO_DEVICE' },
      after: { microphone: true, device: 'READY' },
      native: [
        { method: 'getDevices', ok: true, queue: 5, ms: 7 },
        { method: 'startCapture', ok: false, error: 'native_audio_capture_failed' },
        { method: 'stopCapture', ok: true },
      ],
      counts: [['microphone_on', 1, 1, 0, 0]],
      trail: [
        [1, 'microphone_on', 'begin'],
        [1, 'microphone_on', 'ok'],
      ],
    })
  })

  it('that stalls is reported while it waits', () => {
    const record = recorder.begin('task_start', {})
    recorder.phase(record, 'startCapture', 'queued')
    vi.advanceTimersByTime(10_000)
    expect(last()).toMatchObject({
      kind: 'pending',
      ms: 10_000,
      pending: { method: 'startCapture', phase: 'queued' },
    })
    // Forgets the operation that still waits. The finish after it therefore reports nothing, and
    // no timer is left to fire in the next minute.
    recorder.resetObservation()
    recorder.finish(record, {})
    vi.advanceTimersByTime(60_000)
    expect(sent).toHaveLength(1)
  })

  it.each([
    [{ code: 'permission_denied' }, 'permission_denied', 2],
    [{ cause: { code: 'native_audio_route_not_ready' } }, 'native_audio_route_not_ready', 2],
    [new Error('/Users/ada/voice.wav is gone'), 'other', 2],
    [{ name: 'IosAppAudioBroadcastCancelledError' }, 'user_cancelled', 3],
  ])('fails with a listed word: %o', (failure, error, index) => {
    recorder.finish(recorder.begin('select_internal', {}), {}, failure)
    expect(last()).toMatchObject({ ok: false, error })
    // A row of counts is name, begun, ok, failed, cancelled. Index 2 therefore looks at place 3,
    // failed, and index 3 at place 4, cancelled.
    expect((last().counts as unknown[][])[0]?.[index + 1]).toBe(1)
  })

  it('has to be a known one, and few may wait at a time', () => {
    expect(recorder.begin('record_secretly', {})).toBeUndefined()
    // The 17th finds 16 waiting and gets no record, yet it is counted as begun and as suppressed:
    // hence 17 begun, 1 ok and 1 suppressed below.
    const records = Array.from({ length: 17 }, () => recorder.begin('source_change', {}))
    expect(records.map(Boolean)).toEqual([...Array(16).fill(true), false])
    recorder.finish(records[0], {})
    expect(last()).toMatchObject({ suppressed: 1, counts: [['source_change', 17, 1, 0, 0]] })
  })
})

it('sends ordinary reports rarely, and failures still', () => {
  for (let round = 0; round < 3; round++) recorder.finish(recorder.begin('task_pause', {}), {})
  // The budget lets two ordinary reports pass here; the third is refused and adds one to
  // `suppressed`.
  expect(sent).toHaveLength(2)
  call(undefined, nativeError('native_audio_interrupted'))
  // A successful call outside any operation isn't reported, so the failure before it stays the
  // last of the three.
  call(undefined, {})
  expect([sent.length, last().kind, last().suppressed]).toEqual([3, 'native_operation', 1])
})

it('reports the first success after a failure on Android, however many came before', () => {
  create({ retainsRecovery: true, filterSnapshot: sanitizeAndroidAudioSnapshot })
  // Uses up what the budget grants ordinary reports, so that a later success can only pass by
  // priority.
  for (let round = 0; round < 2; round++) recorder.finish(recorder.begin('task_pause', {}), {})
  recorder.system({ failed: true, at: 5, trail: [['focus_change', 1, 2]] })
  expect(last()).toMatchObject({ kind: 'native_state', nativeAt: 5, nativeTrail: [['focus_change', 1, 2]] })
  // The first success passes as the recovery and ends the wait for one. The second is ordinary
  // again and is refused, which leaves four reports.
  for (let round = 0; round < 2; round++) recorder.finish(recorder.begin('task_resume', {}), {})
  expect(sent.map(({ action, kind }) => action ?? kind)).toEqual([
    'task_pause',
    'task_pause',
    'native_state',
    'task_resume',
  ])
})

describe('a report that is too long', () => {
  const long = (length: number): string => 'x'.repeat(length)
  const failed = { method: 'play', ok: false, error: 'other', code: 5 }

  // Each row is too long for one more reduction than the row before, so together they fix the
  // order in which details go. In the last row, a single call can't be shortened by the third
  // step, and `native` ends as one object instead of a list.
  it.each<[string, Fields, Fields]>([
    ['its trail first', { action: 'play', trail: long(3000) }, { action: 'play', detailOmitted: true }],
    [
      'then the trails of its calls',
      { native: [{ ...failed, trail: long(3000) }], counts: [] },
      { native: [failed], counts: [], detailOmitted: true },
    ],
    [
      'then the calls that tell less',
      { native: [{ ok: true, inputs: long(3000) }, failed, { ok: true, method: 'stopCapture', at: 1 }] },
      { native: [failed, { method: 'stopCapture', ok: true }], detailOmitted: true },
    ],
    [
      'then all but the failure',
      { native: [{ ...failed, inputs: long(3000) }], before: {}, after: {}, counts: [] },
      { native: failed, detailOmitted: true },
    ],
  ])('gives up %s', (_what, report, kept) => {
    expect(read(packOperationReport(report) ?? {})).toEqual(kept)
  })

  it('is not sent when nothing helps', () => {
    // The long text sits in the context, which no reduction removes, so packing gives null and
    // `send` isn't called.
    create({ readContext: () => ({ attempt_id: long(3000) }) })
    recorder.finish(recorder.begin('task_stop', {}), {})
    expect(sent).toEqual([])
  })
})

it('never throws to whoever records, whatever the monitoring service does', () => {
  create({
    send: () => {
      throw new Error('offline')
    },
  })
  expect(() => recorder.finish(recorder.begin('task_stop', {}), {})).not.toThrow()
})

describe('what leaves the phone', () => {
  const secrets = { deviceName: 'Ada’s Buds', path: '/var/mobile', __proto__: { running: true } }

  // Covers each way a value can be treated: 12.6 is rounded to 13, -99 raised to -1, a fractional
  // code dropped. An unknown port becomes 'other' within a list but is dropped as `preferred`, and
  // the fifth port is cut off.
  it('is listed for iPhones', () => {
    expect(
      sanitizeIosAudioSnapshot({
        ...secrets,
        running: 'yes',
        active: true,
        frames: 12.6,
        lastFrameAt: -99,
        buffers: Number.NaN,
        code: 1.5,
        underlyingCode: -50,
        domain: 'NSURLErrorDomain',
        os: '17.4.1',
        hardware: 'iPhone15,3 (Ada)',
        inputs: ['MicrophoneBuiltIn', 'Ada’s Buds', 'Speaker', 'HDMI', 'AirPlay'],
        preferred: 'Ada’s Buds',
        trail: [['activate', 1, 2, 'secret'], ['unlisted', 1, 2], 'ready'],
        failureContext: { opAt: -1, appAt: 5, appState: 'active', note: 'secret' },
      }),
    ).toEqual({
      active: true,
      frames: 13,
      lastFrameAt: -1,
      underlyingCode: -50,
      os: '17.4.1',
      inputs: ['MicrophoneBuiltIn', 'other', 'Speaker', 'HDMI'],
      trail: [['activate', 1, 2]],
      failureContext: { appAt: 5, appState: 'active' },
    })
  })

  // Of the device types only 15 and 7 are whole numbers from 0 to 100. Trail numbers are pulled to
  // their limits, while the step with null is dropped whole.
  it('is listed for Android', () => {
    expect(
      sanitizeAndroidAudioSnapshot({
        ...secrets,
        platform: 'secret',
        focused: false,
        audioMode: 3,
        elapsedMs: Infinity,
        failureCode: 'native_audio_service_failed',
        method: 'resumeAfterBroadcastPicker',
        exceptionType: 'java.io.IOException: /data/user',
        inputs: [15, -1, 101, 7.5, 7, 'x'],
        trail: [
          ['capture_read', 99_999_999, -20_000],
          ['capture_read', null, 1],
        ],
      }),
    ).toEqual({
      platform: 'android',
      focused: false,
      audioMode: 3,
      failureCode: 'native_audio_service_failed',
      inputs: [15, 7],
      trail: [['capture_read', 86_400_000, -10_000]],
    })
  })
})

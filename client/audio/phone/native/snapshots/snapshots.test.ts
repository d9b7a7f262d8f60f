/*
 * Runs the snapshot reporters against a fake phone and a fake clock, and inspects what reaches the
 * mocked `reportAudioDiagnostic`. Each platform's group installs its phone with the features it
 * needs, and the shared hooks clear the mock before a test and remove the phone after it. The
 * counters inside the tested modules are not reset between tests, so expected sequence numbers and
 * limits depend on which tests ran earlier.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { NATIVE_FEATURE } from '@/core/platform'
import { FakeTrack } from '../../../testing/fakeStream'
import { installPhone, type PhoneInTest, removePhone } from '../../testing'
import {
  reportAndroidAudioInputDiagnostic,
  reportAndroidAudioOperation,
  reportAndroidBluetoothAudioState,
} from './androidInput'
import { reportIosAudioSnapshot } from './iosSnapshot'
import { createAndroidStartFailureRecorder, takeAndroidStartFailureSnapshot } from './startFailures'

/**
 * `vi.mock` is lifted above the imports, so its factory can use this mock only because
 * `vi.hoisted` lifts it as well.
 */
const report = vi.hoisted(() => vi.fn<(name: string, properties: Record<string, unknown>) => void>())
// The rest of the module stays real, so ids pass through the genuine hash function.
vi.mock('@/core/diagnostics', async (original) => ({
  ...(await original<object>()),
  reportAudioDiagnostic: report,
}))

let phone: PhoneInTest
const microphone = new FakeTrack('Ada’s Buds', 'audio', 'buds-id') as unknown as MediaStreamTrack
const last = (): Record<string, unknown> => report.mock.lastCall?.[1] ?? {}

beforeEach(() => {
  vi.useFakeTimers()
  report.mockClear()
})
afterEach(() => {
  removePhone(phone)
  vi.useRealTimers()
})

describe('a snapshot of an iPhone', () => {
  beforeEach(() => {
    phone = installPhone('ios', [NATIVE_FEATURE.IOS_AUDIO_SESSION_DIAGNOSTICS])
  })

  it('joins what page and phone see, and names no device', async () => {
    // Each fact tests one rule: text is cut from 100 to 80 characters, a list of mixed types
    // becomes null, nine entries become eight, a flag that is not a boolean becomes null, and an
    // unlisted name is left out.
    phone.audioDevice.facts = {
      sample_rate: 48_000,
      category: 'x'.repeat(100),
      input_types: ['HeadsetMic', 5],
      output_types: Array(9).fill('Speaker'),
      other_audio_playing: 'yes',
      secret: 'Ada',
    }
    await reportIosAudioSnapshot('source_end', {
      requestedId: 'buds-id',
      track: microphone,
      target: 'internal',
    })
    expect(report.mock.lastCall?.[0]).toBe('ios_source_snapshot')
    expect(last()).toMatchObject({
      phase: 'source_end',
      requested_device_kind: 'explicit',
      requested_output_kind: 'default',
      request_track_match: true,
      native_status: 'available',
      input_evidence_scope: 'shared_audio_session',
      native_sample_rate: 48_000,
      native_category: 'x'.repeat(80),
      native_input_types: null,
      native_output_types: JSON.stringify(Array(8).fill('Speaker')),
      native_other_audio_playing: null,
    })
    // Searches the whole event, so a label or raw id that slips into any field fails the test.
    expect(JSON.stringify(last())).not.toMatch(/Ada|buds-id/)
    await reportIosAudioSnapshot('tts_failed')
    await reportIosAudioSnapshot('clone_begin')
    expect(report.mock.calls.slice(1).map(([name]) => name)).toEqual([
      'ios_tts_snapshot',
      'ios_clone_snapshot',
    ])
  })

  it('goes out without the phone when that takes more than a second', async () => {
    const answer = phone.audioDevice.hold('getSessionDiagnostics')
    const sending = reportIosAudioSnapshot('capture_ready')
    // The clock moves by exactly the limit while the phone's answer is held, which is why the
    // expected delay is 1000.
    await vi.advanceTimersByTimeAsync(1000)
    answer()
    await sending
    expect(last()).toMatchObject({
      native_status: 'unavailable',
      input_evidence_scope: 'unknown',
      native_snapshot_delay_ms: 1000,
    })
  })
})

describe('a snapshot of Android inputs', () => {
  // Ids are the same for all inputs, so the label alone decides the route.
  const input = (label: string) => ({ deviceId: 'id', label, groupId: 'group' })
  beforeEach(() => {
    // With the native audio feature present, the facts come from the session, hence
    // 'native_audio_record' further down.
    phone = installPhone('android', [
      NATIVE_FEATURE.ANDROID_AUDIO_INPUT_DIAGNOSTICS,
      NATIVE_FEATURE.MOBILE_NATIVE_AUDIO,
    ])
  })

  it('is sent again only when the inputs have changed', async () => {
    const inputs = [input('Wired Bluetooth thing'), input('')]
    await reportAndroidAudioInputDiagnostic('devices', inputs)
    await reportAndroidAudioInputDiagnostic('devices', inputs)
    await reportAndroidAudioInputDiagnostic('devices', [...inputs, input('USB')])
    // The second call takes number 2 before it is found to be a repeat, so 1 and 3 are sent.
    // Starting at 1 requires that no earlier test has begun an Android snapshot.
    expect(report.mock.calls.map(([name, { snapshot_sequence }]) => [name, snapshot_sequence])).toEqual([
      ['android_input_devices', 1],
      ['android_input_devices', 3],
    ])
    const routes = JSON.parse(String(last().web_inputs)).map(([, isLabelled, route]: unknown[]) => [
      isLabelled,
      route,
    ])
    expect(routes).toEqual([
      [true, 'bluetooth'],
      [false, 'unknown'],
      [true, 'usb'],
    ])
    expect(last()).toMatchObject({
      actual_input_evidence: 'native_audio_record',
      native_focused: true,
      native_sdk: 34,
      native_model: null,
      native_recording_snapshot_status: 'unsupported',
    })
  })

  it('tells when a headset’s link comes or goes, not the steps between', async () => {
    // Only the first and last pairs are reported. The others end in an unnamed state, change
    // nothing, or start from an unknown state.
    for (const [previousState, state] of [
      [11, 12],
      [12, 11],
      [12, 12],
      [99, 10],
      [12, 10],
    ] as const) {
      await reportAndroidBluetoothAudioState({ state, previousState })
    }
    await reportAndroidAudioOperation('select_begin', { requestedId: 'default' })
    expect(report.mock.calls.map(([, { operation }]) => operation)).toEqual([
      'bluetooth_audio_connected',
      'bluetooth_audio_disconnected',
      'select_begin',
    ])
  })
})

it('explains a failed start once an error, and three times a page', () => {
  phone = installPhone('android')
  const recorder = createAndroidStartFailureRecorder(() => Date.now())
  // Four states go in and three are kept, so 'a' drops out. The missing code then reads 'none' and
  // 'secret path' reads 'unknown', so free text never shows.
  for (const errorCode of ['a', undefined, 'secret path', 'native_audio_capture_failed']) {
    recorder.recordState({ state: 'failed', errorCode })
  }
  vi.advanceTimersByTime(250)
  // One error more than the limit of three, so that the last one is refused.
  const errors = Array.from({ length: 4 }, () => new Error('not ready'))
  for (const error of errors) {
    // The values cover a known word, an unknown word, null, and a truthy value that is not `true`.
    recorder.attach(error, {
      device_state: 'ERROR',
      recording_state: 'gone',
      source_type: null,
      switching: 1,
    })
  }
  const text = takeAndroidStartFailureSnapshot(errors[0]).android_start_failure ?? ''
  expect(JSON.parse(text)).toMatchObject({
    schema: 1,
    device_state: 'ERROR',
    recording_state: 'unknown',
    source_type: 'none',
    switching: false,
    native_states: [
      { error_code: 'none', age_ms: 250 },
      { error_code: 'unknown' },
      { error_code: 'native_audio_capture_failed' },
    ],
  })
  // A second take of the same error finds nothing and uses up none of the three places, so the
  // next two errors still get theirs.
  expect(takeAndroidStartFailureSnapshot(errors[0])).toEqual({})
  const later = errors
    .slice(1)
    .map((error) => 'android_start_failure' in takeAndroidStartFailureSnapshot(error))
  expect(later).toEqual([true, true, false])
})

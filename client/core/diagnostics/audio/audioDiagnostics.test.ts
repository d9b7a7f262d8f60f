/*
 * Checks the limits on audio reports, the packing of surplus properties, the hashed descriptions
 * and the budget for refused background starts. A fake sender stands in for the monitoring module
 * and collects events in an array that the tests read back. The tested modules keep their counters
 * at module level, so before each test they are imported afresh under a fake clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MonitoringEvent } from '../types'

/**
 * Vitest moves the mock factories above the imports, so what they share has to be hoisted with
 * them.
 */
const service = vi.hoisted(() => ({ sent: [] as unknown[] }))
vi.mock('../../region/region', async (original) => ({
  ...(await original<object>()),
  getCurrentRegion: () => 'global',
}))
vi.mock('../monitoring/monitoring', () => ({
  // `push` returns the new length, so the fake sender answers true for each event it takes.
  sendMonitoringEvent: (event: unknown) => service.sent.push(event) > 0,
}))

// Loaded here for the first time: a hook has less patience than a file.
let diagnostics = await import('./audioDiagnostics')
let descriptors = await import('./audioDescriptors')
/**
 * Reads the property at each call because the setup replaces the array; a reference kept from
 * before would go stale.
 */
const sent = (): MonitoringEvent[] => service.sent as MonitoringEvent[]

beforeEach(async () => {
  vi.useFakeTimers()
  service.sent = []
  // Without this reset the imports below would return the cached modules, with the counts of the
  // previous test still in them.
  vi.resetModules()
  diagnostics = await import('./audioDiagnostics')
  descriptors = await import('./audioDescriptors')
})

afterEach(() => vi.useRealTimers())

test('an event is sent twenty times a page, phone operations twenty times a minute each', () => {
  const report = (name: string, times: number, properties = {}): void => {
    for (let count = 0; count < times; count += 1) diagnostics.reportAudioDiagnostic(name, properties)
  }
  // The 21st report is one over the limit and is swallowed.
  report('media_track_muted', 21)
  expect(sent()).toHaveLength(20)
  report('android_input_operation', 21, { operation: 'select' })
  // Another operation has a count of its own: 20 muted, 20 'select' and 1 'start' make 41.
  report('android_input_operation', 1, { operation: 'start' })
  expect(sent()).toHaveLength(41)

  // Exactly one window later the 'select' count starts again at 1, while the muted track stays at
  // its page limit, so just one event is added to the 41.
  vi.advanceTimersByTime(60_000)
  report('media_track_muted', 1)
  report('android_input_operation', 1, { operation: 'select' })
  expect(sent()).toHaveLength(42)
  expect(sent().at(-1)).toMatchObject({
    name: 'android_input_operation',
    type: 'audio_diagnostic',
    group: 'audio',
    properties: { diagnostic_occurrence_index: 1, diagnostic_name: 'android_input_operation' },
  })
})

test('beyond 35 properties the least telling ones share one text', () => {
  const fields = (prefix: string, count: number, value: unknown = 1) =>
    Object.fromEntries(Array.from({ length: count }, (_, index) => [`${prefix}${index}`, value]))
  const base = fields('base_', 14)
  // 14 and 21 make exactly 35, which still fits without an overflow text.
  expect(diagnostics.packAudioDiagnosticProperties(base, fields('x_', 21))).not.toHaveProperty(
    'diagnostic_overflow',
  )

  // 54 properties in all. After 14 base names and two overflow fields there is room for 19: the
  // error name and x_0 to x_17. So x_18 opens the text, and the microphone fields, ranked last,
  // close it.
  const packed = diagnostics.packAudioDiagnosticProperties(base, {
    ...fields('selected_microphone_', 2, 'a=b;c'),
    ...fields('active_stream_', 18),
    ...fields('x_', 19),
    start_error_name: 'NotReadableError',
  })
  expect(Object.keys(packed)).toHaveLength(35)
  expect(packed).toMatchObject({ start_error_name: 'NotReadableError', x_17: 1 })
  expect(packed.diagnostic_overflow).toMatch(/^x_18=1;active_stream_0=1;/)
  expect(packed.diagnostic_overflow).toMatch(/;selected_microphone_1=a,b,c$/)

  // The pair for y_long has 1907 characters, more than the 1900 allowed. It is dropped whole, and
  // the two short pairs after it still go in.
  const long = { ...fields('x_', 19), y_long: 'l'.repeat(1900), z_short: 1, z_last: 2 }
  expect(diagnostics.packAudioDiagnosticProperties(base, long)).toMatchObject({
    diagnostic_overflow: 'z_short=1;z_last=2',
    diagnostic_overflow_dropped_count: 1,
  })
})

test('devices, tracks and streams are told apart without being named', () => {
  const track = {
    kind: 'audio',
    label: 'Anna’s headset',
    readyState: 'live',
    enabled: true,
    muted: false,
    getSettings: () => ({ deviceId: 'device-1', sampleRate: 48000 }),
  } as unknown as MediaStreamTrack
  const stream = { id: 'stream-1', active: true, getAudioTracks: () => [track] } as unknown as MediaStream
  const described = {
    ...descriptors.describeMediaStream(stream, 'active_stream'),
    ...descriptors.describeAudioDevice({ kind: 'audioinput', label: track.label, deviceId: 'device-1' }),
  }
  expect(described).toMatchObject({
    active_stream_audio_track_states: 'live',
    active_stream_audio_track_muted: 'false',
    active_stream_first_track_settings_sample_rate: 48000,
    device_group_id_hash: null,
  })
  // Both hashes come from the same label, once through the device and once through the track.
  expect(described.device_label_hash).toBe(described.active_stream_first_track_label_hash)
  expect(JSON.stringify(described)).not.toMatch(/Anna|device-1|stream-1/)
  expect(descriptors.describeMediaStream(null)).toEqual({ stream_exists: false, stream_audio_track_count: 0 })
})

test('a refused start in the background is explained once an error and three times a page', () => {
  // The `secret` field is there to show that unknown fields do not reach the report, and -1 is the
  // lowest age that is accepted.
  const refusal = (branch = 'policy') =>
    Object.assign(new Error('refused'), {
      code: 'native_audio_background_start_denied',
      data: {
        backgroundDenial: { branch, method: 'play', foreground: false, secret: 'x', lifecycle_age_ms: -1 },
      },
    })
  const first = refusal()
  expect(descriptors.describeAudioDiagnosticError(first)).toMatchObject({
    error_message: 'refused',
    native_background_denial: '{"branch":"policy","method":"play","foreground":false,"lifecycle_age_ms":-1}',
  })
  expect(descriptors.describeNativeBackgroundDenial(first)).toBeUndefined()
  // An unknown branch uses up no place, so two more refusals are explained before the fourth valid
  // one is turned away.
  expect(descriptors.describeNativeBackgroundDenial(refusal('other'))).toBeUndefined()
  expect(descriptors.describeNativeBackgroundDenial(refusal())).toBeDefined()
  expect(descriptors.describeNativeBackgroundDenial(refusal())).toBeDefined()
  expect(descriptors.describeNativeBackgroundDenial(refusal())).toBeUndefined()
})

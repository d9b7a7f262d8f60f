/** What an Android phone's inputs look like at the moments where audio problems show. */
import { fieldsOf } from '@shared/util/record'
import { hashDiagnosticValue, reportAudioDiagnostic } from '@/core/diagnostics'
import { isAndroidApp, isNativeFeatureSupported, NATIVE_FEATURE, phonePlugin } from '@/core/platform'
import type { AudioDeviceOption } from '../../../types'
import { type Fields } from '../fields'
import type { MobileAudioPlugin } from '../session/plugin'
import {
  asFlag,
  askPhone,
  asList,
  asNumber,
  asText,
  type FactTable,
  neverFailing,
  readFacts,
  readTrackSettings,
} from './nativeFacts'

/**
 * Builds one flat record of what the web page and the phone each say about audio inputs on
 * Android, and sends it as a diagnostic event. The three exported functions merely shape their
 * arguments for the shared `report`, which logs its own errors, so callers never see them. Page
 * facts are gathered first, then the phone is asked, and its fields are spread last so that they
 * replace the page's more cautious values. A running number and the last device list sent are kept
 * for the life of the module.
 */
const MAX_INPUTS = 8

const PHONE_FACTS: FactTable = [
  [
    asNumber,
    'sdk',
    'audio_mode',
    'communication_output_type',
    'recording_count',
    'recording_silenced_count',
    'bluetooth_sco_state',
  ],
  [asText, 'model', 'os_version', 'webview_version', 'app_version'],
  [asList('number', 16), 'input_types', 'output_types', 'recording_input_types'],
  [
    asFlag,
    'microphone_permission',
    'bluetooth_legacy_permission',
    'bluetooth_connect_permission',
    'bluetooth_startup_handled',
    'bluetooth_sco_on',
  ],
]

/** Only the native session knows what it records and plays itself. */
const SESSION_FACTS: FactTable = [
  [
    asNumber,
    'actual_input_type',
    'capture_reads',
    'capture_sequence',
    'outstanding_frames',
    'dropped_frames',
    'capture_sample_rate',
    'player_count',
  ],
  [asFlag, 'aec_enabled', 'focused', 'interrupted', 'background_allowed', 'capture_active'],
  [asList('number', 8), 'actual_output_types'],
]

/**
 * Order decides when a label holds several of these words: 'Wired Bluetooth thing' counts as
 * bluetooth. They must stay in lower case, because the label is lowered before the search.
 */
const ROUTE_KINDS = ['bluetooth', 'earpiece', 'speakerphone', 'usb', 'wired']

/**
 * Counts snapshots begun, so a device list dropped as a repeat leaves a gap in the numbers that
 * are sent.
 */
let lastSequence = 0
let lastDevices = ''

function kindOf(id: string | null | undefined): 'default' | 'explicit' | 'unknown' {
  if (!id) return 'unknown'
  return id === 'default' ? 'default' : 'explicit'
}

/**
 * Yields a tuple read by position: device hash, whether there is a label, route, group hash. The
 * label itself stays out of the report, since it can hold a person's name.
 */
function describeInput({ deviceId, label, groupId }: AudioDeviceOption): unknown[] {
  const text = label.toLowerCase()
  const route = ROUTE_KINDS.find((kind) => text.includes(kind)) ?? 'unknown'
  return [hashDiagnosticValue(deviceId), label !== '', route, hashDiagnosticValue(groupId)]
}

/**
 * With a session, the two evidence fields returned here replace those that `report` set from the
 * page alone. Any status other than the two known words, including none at all, becomes
 * 'unsupported'.
 */
function describeNative(answer: unknown, isSession: boolean): Fields {
  const status = fieldsOf(answer).recording_snapshot_status
  return {
    ...(isSession && {
      recording_evidence_scope: 'own_audio_record_and_audio_track',
      actual_input_evidence: 'native_audio_record',
      ...readFacts(answer, SESSION_FACTS),
    }),
    native_recording_snapshot_status:
      status === 'available' || status === 'unavailable' ? status : 'unsupported',
    ...readFacts(answer, PHONE_FACTS),
  }
}

/**
 * `isSession` is read once, so the plugin that is asked and the table that reads its answer always
 * agree. A missing plugin gives undefined, which `askPhone` turns into 'unavailable'.
 */
function askForFacts(): Promise<Fields> {
  const isSession = isNativeFeatureSupported(NATIVE_FEATURE.MOBILE_NATIVE_AUDIO)
  return askPhone(
    NATIVE_FEATURE.ANDROID_AUDIO_INPUT_DIAGNOSTICS,
    () =>
      isSession
        ? phonePlugin<MobileAudioPlugin>('MobileAudio')?.getDiagnostics?.()
        : phonePlugin<{ getInputDiagnostics(): Promise<unknown> }>('AudioDevice')?.getInputDiagnostics(),
    (answer) => describeNative(answer, isSession),
  )
}

interface BluetoothState {
  state: number
  previousState: number
}

interface InputSnapshot {
  kind: 'devices' | 'capture_ready' | 'operation'
  inputs: readonly AudioDeviceOption[]
  track?: MediaStreamTrack
  requestedId?: string | null
  operation?: string
  bluetooth?: BluetoothState
}

/**
 * The counts cover the whole list, though at most eight inputs are described: ten inputs give a
 * count of 10, eight tuples and a truncated flag of true.
 */
function describeInputs(inputs: readonly AudioDeviceOption[]): Fields {
  return {
    web_input_count: inputs.length,
    web_empty_label_count: inputs.filter(({ label }) => !label).length,
    web_inputs: JSON.stringify(inputs.slice(0, MAX_INPUTS).map(describeInput)),
    web_inputs_truncated: inputs.length > MAX_INPUTS,
  }
}

function describeTrack(track: MediaStreamTrack | undefined, requestedId: string | null | undefined): Fields {
  const { deviceId, sampleRate, channelCount } = readTrackSettings(track)
  // Two real ids are needed for a verdict. 'default' set against a concrete id would look like a
  // mismatch, so that case gives null instead of false.
  const isComparable = kindOf(requestedId) === 'explicit' && kindOf(deviceId) === 'explicit'
  return {
    requested_device_kind: requestedId ? kindOf(requestedId) : 'default',
    requested_device_hash: hashDiagnosticValue(requestedId),
    track_device_kind: kindOf(deviceId),
    track_device_hash: hashDiagnosticValue(deviceId),
    track_state: track?.readyState ?? null,
    track_muted: track?.muted ?? null,
    track_sample_rate: sampleRate ?? null,
    track_channel_count: channelCount ?? null,
    request_track_match: isComparable ? requestedId === deviceId : null,
  }
}

/**
 * Spread after `describeTrack`, so 'unknown' replaces the 'default' which a missing requested id
 * would otherwise produce.
 */
const describeBluetooth = ({ state, previousState }: BluetoothState): Fields => ({
  requested_device_kind: 'unknown',
  bluetooth_audio_state: state,
  bluetooth_audio_previous_state: previousState,
  bluetooth_disconnect_cause: 'unknown',
})

const report = neverFailing(async (given: InputSnapshot): Promise<void> => {
  const { kind, inputs, track, requestedId, operation, bluetooth } = given
  if (!isAndroidApp()) return
  const takenAt = Date.now()
  // Number and time are taken before the wait for the phone, so overlapping snapshots are numbered
  // in the order they were asked for, even if they are sent in another.
  const sequence = ++lastSequence
  const seen: Fields = {
    operation: operation ?? null,
    recording_evidence_scope: 'device_visible_not_web_track',
    ...describeInputs(inputs),
    ...describeTrack(track, requestedId),
    actual_input_evidence: 'unknown',
    ...(bluetooth && describeBluetooth(bluetooth)),
  }
  const snapshot = { ...seen, ...(await askForFacts()) }
  // The comparison comes before the sequence, time and delay are added, as those differ on each
  // call and would make every list look new. A changed phone fact also counts as a change.
  if (kind === 'devices') {
    const devices = JSON.stringify(snapshot)
    if (devices === lastDevices) return
    lastDevices = devices
  }
  reportAudioDiagnostic(`android_input_${kind}`, {
    ...snapshot,
    snapshot_sequence: sequence,
    snapshot_time_ms: takenAt,
    native_snapshot_delay_ms: Date.now() - takenAt,
  })
})

export const reportAndroidAudioInputDiagnostic = (
  kind: InputSnapshot['kind'],
  inputs: readonly AudioDeviceOption[],
  track?: MediaStreamTrack,
  requestedId?: string | null,
): Promise<void> => report({ kind, inputs, track, requestedId })

/**
 * The empty list means that inputs were not looked at, so a `web_input_count` of 0 in an operation
 * says nothing about the device.
 */
export const reportAndroidAudioOperation = (
  operation: string,
  { track, requestedId }: { track?: MediaStreamTrack; requestedId?: string | null } = {},
): Promise<void> => report({ kind: 'operation', inputs: [], track, requestedId, operation })

/** States of a headset's audio link; the steps between them are not worth a word. */
const BLUETOOTH_OPERATIONS: Record<number, string> = {
  10: 'bluetooth_audio_disconnected',
  12: 'bluetooth_audio_connected',
}
/**
 * 11 has no operation name of its own but is valid as a previous state, which lets 11 to 12
 * through.
 */
const BLUETOOTH_STATES = [10, 11, 12]

/**
 * Going from 12 to 10 is reported. 12 to 11 is dropped for want of a name, 12 to 12 as no change,
 * and 99 to 10 because the previous state is not a known one.
 */
export async function reportAndroidBluetoothAudioState(bluetooth: BluetoothState): Promise<void> {
  const { state, previousState } = bluetooth
  const operation = BLUETOOTH_OPERATIONS[state]
  if (!operation || state === previousState || !BLUETOOTH_STATES.includes(previousState)) return
  await report({ kind: 'operation', inputs: [], operation, bluetooth })
}

/** What an iPhone's audio looks like at the moments where audio problems show. */
import { hashDiagnosticValue, reportAudioDiagnostic } from '@/core/diagnostics'
import { isIosApp, NATIVE_FEATURE, phonePlugin } from '@/core/platform'
import type { IosAudioSnapshotOptions } from '../../types'
import type { Fields } from '../fields'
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
 * Joins the page's view of a request, its track and its playback with the audio session facts the
 * phone gives, and sends them as one event on iOS. The page's part is complete before the phone is
 * asked, so the event still goes out when the phone is late or silent. `readFacts` prefixes the
 * names listed here with `native_`, which keeps the phone's `snapshot_time_ms` apart from the
 * page's own.
 */
const FACTS: FactTable = [
  [
    asNumber,
    'snapshot_time_ms',
    'category_options',
    'sample_rate',
    'input_channels',
    'output_channels',
    'output_volume',
  ],
  [asText, 'category', 'mode', 'preferred_input_type', 'os_version'],
  [asList('string', 8), 'input_types', 'output_types', 'available_input_types'],
  [asFlag, 'other_audio_playing'],
]

let lastSequence = 0

/**
 * A phase with neither prefix, such as 'capture_ready', falls to the source event.
 */
const eventOf = (phase: string): string => {
  if (phase.startsWith('tts_')) return 'ios_tts_snapshot'
  return phase.startsWith('clone_') ? 'ios_clone_snapshot' : 'ios_source_snapshot'
}

/**
 * Null, undefined and an empty id all count as the default device, just like the word 'default'.
 */
const isExplicit = (id: string | null | undefined): id is string => Boolean(id) && id !== 'default'

const describeRequest = (name: string, id: string | null | undefined): Fields => ({
  [`${name}_kind`]: isExplicit(id) ? 'explicit' : 'default',
  [`${name}_hash`]: hashDiagnosticValue(id),
})

/**
 * `??` swaps only null and undefined for null, so a volume of 0 or a false `paused` is reported as
 * it is.
 */
function describePlayback({ health = {}, player }: IosAudioSnapshotOptions): Fields {
  return {
    playback_health: health.state ?? null,
    context_state: health.audioContextState ?? null,
    playback_track_state: health.trackReadyState ?? null,
    playback_track_muted: health.trackMuted ?? null,
    player_paused: player?.paused ?? null,
    player_muted: player?.muted ?? null,
    player_volume: player?.volume ?? null,
    player_ready_state: player?.readyState ?? null,
    player_error_code: player?.error?.code ?? null,
  }
}

async function report(phase: string, options: IosAudioSnapshotOptions = {}): Promise<void> {
  if (!isIosApp()) return
  const { requestedId, speakerId, track } = options
  const takenAt = Date.now()
  const { deviceId, sampleRate } = readTrackSettings(track)
  // Without two explicit ids the match is null, meaning not comparable, and not false.
  const isComparable = isExplicit(requestedId) && isExplicit(deviceId)
  const seen: Fields = {
    phase,
    snapshot_sequence: ++lastSequence,
    snapshot_time_ms: takenAt,
    ...describeRequest('requested_device', requestedId),
    ...describeRequest('requested_output', speakerId),
    track_device_hash: hashDiagnosticValue(deviceId),
    request_track_match: isComparable ? requestedId === deviceId : null,
    track_state: track?.readyState ?? null,
    track_muted: track?.muted ?? null,
    track_sample_rate: sampleRate ?? null,
    target: options.target ?? null,
    internal_active: options.internalActive ?? null,
    playback_enabled: options.playbackEnabled ?? null,
    playback_suspended: options.playbackSuspended ?? null,
    ...describePlayback(options),
    panel_index: options.panelIndex ?? null,
    input_evidence_scope: 'unknown',
  }
  // `input_evidence_scope` is part of the description, so it replaces 'unknown' only when the
  // phone has answered. On a timeout or failure just `native_status` comes back.
  const native = await askPhone(
    NATIVE_FEATURE.IOS_AUDIO_SESSION_DIAGNOSTICS,
    () => phonePlugin<{ getSessionDiagnostics(): Promise<unknown> }>('AudioDevice')?.getSessionDiagnostics(),
    (answer) => ({ input_evidence_scope: 'shared_audio_session', ...readFacts(answer, FACTS) }),
  )
  // `native` must follow `seen` for that replacement to work.
  reportAudioDiagnostic(eventOf(phase), {
    ...seen,
    ...native,
    native_snapshot_delay_ms: Date.now() - takenAt,
  })
}

export const reportIosAudioSnapshot = neverFailing(report)

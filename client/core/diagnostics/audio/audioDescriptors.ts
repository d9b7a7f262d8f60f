/** Flat descriptions of tracks, streams, devices and errors, without any label or id in clear. */
import { fieldsOf } from '@shared/util/record'
import type { DiagnosticFields } from '../types'
import { hashDiagnosticValue, sanitizeDiagnosticProperties, sanitizeDiagnosticValue } from '../values'

type Maybe<T> = T | null | undefined

/**
 * The caller reads fields off the result directly, so a failure yields an empty object and the
 * sample rate and channel count become null.
 */
function readSettings(track: MediaStreamTrack): MediaTrackSettings {
  try {
    return track.getSettings()
  } catch {
    // Some shells have tracks without settings.
    return {}
  }
}

/**
 * The prefix keeps several descriptions apart when they are spread into one flat object, as
 * describeMediaStream does with its first track.
 */
export function describeMediaTrack(track: Maybe<MediaStreamTrack>, prefix = 'track'): DiagnosticFields {
  if (!track) return { [`${prefix}_exists`]: false }
  const settings = readSettings(track)
  return {
    [`${prefix}_exists`]: true,
    [`${prefix}_kind`]: track.kind,
    [`${prefix}_label_hash`]: hashDiagnosticValue(track.label),
    [`${prefix}_ready_state`]: track.readyState,
    [`${prefix}_enabled`]: track.enabled,
    [`${prefix}_muted`]: track.muted,
    [`${prefix}_settings_device_id_hash`]: hashDiagnosticValue(settings.deviceId),
    [`${prefix}_settings_sample_rate`]: settings.sampleRate ?? null,
    [`${prefix}_settings_channel_count`]: settings.channelCount ?? null,
  }
}

export function describeMediaStream(stream: Maybe<MediaStream>, prefix = 'stream'): DiagnosticFields {
  if (!stream) return { [`${prefix}_exists`]: false, [`${prefix}_audio_track_count`]: 0 }
  // For a stream without audio tracks the first element is undefined, so the first track part
  // shrinks to a single false `_exists` flag.
  const tracks = stream.getAudioTracks()
  // Two tracks give a text such as "live,ended"; no tracks give null instead of an empty text.
  const list = (values: string[]): string | null => values.join(',') || null
  return {
    [`${prefix}_exists`]: true,
    [`${prefix}_id_hash`]: hashDiagnosticValue(stream.id),
    [`${prefix}_active`]: stream.active,
    [`${prefix}_audio_track_count`]: tracks.length,
    [`${prefix}_audio_track_states`]: list(tracks.map((track) => track.readyState)),
    [`${prefix}_audio_track_muted`]: list(tracks.map((track) => String(track.muted))),
    ...describeMediaTrack(tracks[0], `${prefix}_first_track`),
  }
}

export interface DescribedAudioDevice {
  kind?: string | null
  label?: string | null
  deviceId?: string | null
  groupId?: string | null
}

/**
 * Label and device id go through the same hash as those of a track, so a device and the track
 * recorded from it can be matched by equal hashes.
 */
export function describeAudioDevice(
  device: Maybe<DescribedAudioDevice>,
  prefix = 'device',
): DiagnosticFields {
  if (!device) return { [`${prefix}_exists`]: false }
  return {
    [`${prefix}_exists`]: true,
    [`${prefix}_kind`]: device.kind ?? null,
    [`${prefix}_label_hash`]: hashDiagnosticValue(device.label),
    [`${prefix}_device_id_hash`]: hashDiagnosticValue(device.deviceId),
    [`${prefix}_group_id_hash`]: hashDiagnosticValue(device.groupId),
  }
}

export function describeAudioDiagnosticError(error: unknown, prefix = 'error'): DiagnosticFields {
  // Anything can be thrown in JavaScript. A thrown text 'busy' has no name, so the name is null
  // and the text itself is sanitized as the message.
  if (typeof error !== 'object' || error === null) {
    return { [`${prefix}_name`]: null, [`${prefix}_message`]: sanitizeDiagnosticValue(String(error)) }
  }
  const { name, message, stack, constraint, code } = fieldsOf(error)
  // The denial part is spread beside the sanitized fields because it is built from allowed values
  // alone. Describing an error here uses up its one explanation: a later direct call with the same
  // error returns undefined.
  return {
    ...describeNativeBackgroundDenial(error),
    ...sanitizeDiagnosticProperties({
      [`${prefix}_name`]: name,
      [`${prefix}_message`]: message,
      [`${prefix}_stack`]: stack,
      [`${prefix}_constraint`]: constraint,
      [`${prefix}_code`]: code,
    }),
  }
}

const DENIAL_CODE = 'native_audio_background_start_denied'
const MAX_DENIALS = 3
/**
 * Typed as unknown so that `includes` accepts unchecked values from the error without a cast; the
 * same goes for the methods and permissions below.
 */
const DENIAL_BRANCHES: readonly unknown[] = ['policy', 'configure']
const DENIAL_METHODS: readonly unknown[] = [
  'setSessionOptions',
  'startCapture',
  'selectDevice',
  'startClone',
  'play',
  'resumePlayback',
  'setPlaybackOptions',
]
const DENIAL_FLAGS = [
  'foreground',
  'background_allowed',
  'duplex',
  'capture_active',
  'focused',
  'interrupted',
]
const DENIAL_PERMISSIONS: readonly unknown[] = [
  'none',
  'microphone',
  'bluetooth',
  'notifications',
  'notification_resume',
]

/**
 * Holds the errors weakly, so remembering them does not keep them in memory.
 */
const describedErrors = new WeakSet<object>()
let denialCount = 0

/**
 * Copies nothing but known names with checked values. An unknown branch discards the whole
 * description, while any other unfit field is just left out: branch 'policy' with method 'other'
 * and foreground 'yes' gives {branch: 'policy'}.
 */
function describeDenial(denial: DiagnosticFields): DiagnosticFields | undefined {
  const { branch, method, lifecycle_age_ms: age, permission_pending_at_reject: permission } = denial
  if (!DENIAL_BRANCHES.includes(branch)) return undefined
  // Tests the type, not the truth, so a flag that is false is still reported.
  const flags = DENIAL_FLAGS.filter((name) => typeof denial[name] === 'boolean')
  // The age must be a whole number from -1 upwards: -1 and 0 are kept, -2 and 1.5 are left out.
  return {
    branch,
    ...(DENIAL_METHODS.includes(method) ? { method } : {}),
    ...Object.fromEntries(flags.map((name) => [name, denial[name]])),
    ...(Number.isSafeInteger(age) && Number(age) >= -1 ? { lifecycle_age_ms: age } : {}),
    ...(DENIAL_PERMISSIONS.includes(permission) ? { permission_pending_at_reject: permission } : {}),
  }
}

/** Why a phone refused to start audio in the background; told once an error and three times a page. */
export function describeNativeBackgroundDenial(
  error: unknown,
): { native_background_denial: string } | undefined {
  // A WeakSet cannot hold primitives, so `add` further down would throw for them.
  if (typeof error !== 'object' || error === null) return undefined
  if (denialCount >= MAX_DENIALS || describedErrors.has(error)) return undefined
  const { code, message, data } = fieldsOf(error)
  // Either field may carry the marker, so an error that has it just as its message is recognised
  // too.
  if (code !== DENIAL_CODE && message !== DENIAL_CODE) return undefined
  const description = describeDenial(fieldsOf(fieldsOf(data).backgroundDenial))
  if (!description) return undefined
  // Marked and counted only once a description exists; an error with an unknown branch costs
  // nothing of the page's three.
  describedErrors.add(error)
  denialCount += 1
  return { native_background_denial: JSON.stringify(description) }
}

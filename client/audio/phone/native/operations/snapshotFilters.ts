/** What may leave the phone of the state that client and shell attach to their reports. */
import {
  all,
  type Fields,
  type Filter,
  flag,
  integer,
  keepListedFields,
  numberWithin,
  textLike,
  trailOf,
  word,
} from '../fields'
import {
  ANDROID_AUDIO_FAILURE_CODES,
  ANDROID_AUDIO_STAGES,
  IOS_AUDIO_PORT_TYPES,
  IOS_AUDIO_STAGES,
  NATIVE_AUDIO_METHODS,
} from './vocabulary'

/**
 * Shared by the page's state and both platforms' snapshots, so a new word here is let through in
 * all three.
 */
const SELECTIONS = ['system', 'phone', 'device']

/** Times, durations and counts. */
export const count = numberWithin(-1, Number.MAX_SAFE_INTEGER)

/**
 * Words have to match exactly, including case: 'READY' passes as `device`, while 'ready' is
 * dropped and the field is then missing from the report.
 */
const OBSERVATION_STATE = {
  ...all(['microphone', 'internal', 'initialized', 'background'], flag),
  recording: word(['IDLE', 'RECORDING', 'PAUSED']),
  device: word(['NO_DEVICE', 'INITIALIZING', 'READY', 'ERROR']),
  selection: word(SELECTIONS),
  task: word(['idle', 'running', 'paused', 'starting', 'stopping', 'resuming', 'pausing', 'error']),
}

/**
 * Runs on the state at the beginning and at the end of an operation, so `before` and `after` can
 * be compared field by field.
 */
export const sanitizeAudioObservationState = (state: unknown): Fields =>
  keepListedFields(state, OBSERVATION_STATE)

/**
 * 'other' passes only if the snapshot itself says so. An unlisted domain such as NSURLErrorDomain
 * is dropped, not renamed to it.
 */
const IOS_ERROR_DOMAINS = [
  'NSOSStatusErrorDomain',
  'AVFoundationErrorDomain',
  'NSCocoaErrorDomain',
  'com.apple.coreaudio.avfaudio',
  'other',
]
const MAX_PORTS = 4

/**
 * An unknown port keeps its place as 'other', so the number of ports stays right up to the limit
 * of four. The list is cut first, so unknown ports use up places too. Anything but a list is
 * dropped.
 */
const ports: Filter = (value) =>
  Array.isArray(value)
    ? value.slice(0, MAX_PORTS).map((port) => (IOS_AUDIO_PORT_TYPES.includes(port) ? port : 'other'))
    : undefined

/**
 * A negative or fractional time is dropped here, whereas `count` would round it and raise it to
 * -1: an `opAt` of -1 vanishes, an `appAt` of 5 stays.
 */
const IOS_FAILURE_CONTEXT = {
  ...all(['opAt', 'appAt', 'lifecycleAt', 'broadcastRequestAt', 'broadcastEndAt', 'broadcastAt'], (value) =>
    Number.isSafeInteger(value) && Number(value) >= 0 ? value : undefined,
  ),
  appState: word(['active', 'inactive', 'background', 'unknown']),
  appSource: word(['initialization', 'lifecycle', 'unknown']),
  lifecycle: word(['didBecomeActive', 'willResignActive', 'didEnterBackground', 'unknown']),
  broadcastEndSource: word(['notification', 'heartbeat', 'unknown']),
  ...all(['otherAudio', 'broadcasting'], flag),
}

/**
 * The filter decides whether an odd number is mended or refused. Under `count`, 12.6 frames become
 * 13; under `integer`, a `code` of 1.5 is dropped, because a rounded error code would name a
 * different error.
 */
const IOS_SNAPSHOT = {
  ...all(
    [
      'running',
      'active',
      'interrupted',
      'capture',
      'clone',
      'effective',
      'selectedAvailable',
      'picker',
      'background',
      'preCleanup',
      'failed',
    ],
    flag,
  ),
  ...all(
    [
      'at',
      'buffers',
      'frames',
      'nonSilent',
      'lastFrameAt',
      'pending',
      'generation',
      'sampleRate',
      'formatRate',
      'formatChannels',
      'outputsCount',
      'playbacks',
      'routeReason',
      'suppressed',
    ],
    count,
  ),
  ...all(['code', 'underlyingCode'], integer),
  ...all(['domain', 'underlyingDomain'], word(IOS_ERROR_DOMAINS)),
  stage: word(IOS_AUDIO_STAGES),
  reason: word([
    'invalidArguments',
    'permissionDenied',
    'captureBusy',
    'deviceUnavailable',
    'invalidFormat',
    'converterFailed',
    'playbackUnavailable',
    'interrupted',
    'system',
  ]),
  selection: word(SELECTIONS),
  permission: word(['granted', 'denied', 'undetermined']),
  category: word(['playAndRecord', 'playback', 'other']),
  mode: word(['voiceChat', 'spokenAudio', 'other']),
  os: textLike(/^\d{1,3}\.\d{1,3}\.\d{1,3}$/),
  hardware: textLike(/^(iPhone|iPad|iPod)\d{1,3},\d{1,3}$/),
  ...all(['inputs', 'outputs', 'available'], ports),
  preferred: word([...IOS_AUDIO_PORT_TYPES, 'none']),
  trail: trailOf(IOS_AUDIO_STAGES, count, count),
  // Without this check a snapshot that has no failure context would report an empty one. An object
  // is filtered by its own list, so unlisted fields inside it are dropped as well.
  failureContext: (value: unknown) =>
    typeof value === 'object' && value !== null ? keepListedFields(value, IOS_FAILURE_CONTEXT) : undefined,
}

/**
 * Gives an empty object when nothing listed is found, so the recorder can spread the result even
 * if a native answer brought no snapshot.
 */
export const sanitizeIosAudioSnapshot = (snapshot: unknown): Fields =>
  keepListedFields(snapshot, IOS_SNAPSHOT)

/**
 * Applied after the filter, unlike the limit on ports: invalid entries take no place from valid
 * ones.
 */
const MAX_TYPES = 8

/** Kinds of devices, which Android gives as small numbers. */
const deviceTypes: Filter = (value) =>
  Array.isArray(value)
    ? value.filter((type) => Number.isInteger(type) && type >= 0 && type <= 100).slice(0, MAX_TYPES)
    : undefined

/**
 * Most numbers share one range that reaches below zero, so a small negative result such as -3
 * stays readable, while -20,000 becomes -10,000. Infinity and NaN are dropped. Trail steps need
 * two finite numbers: without `needsNumbers`, a step with null would be kept with a hole in it.
 */
const ANDROID_SNAPSHOT = {
  ...all(
    [
      'foreground',
      'backgroundAllowed',
      'focused',
      'interrupted',
      'capture',
      'owner',
      'clone',
      'duplex',
      'preCleanup',
      'serviceActive',
      'microphoneGranted',
      'bluetoothGranted',
      'notificationGranted',
      'inputMatches',
      'selectedAvailable',
      'failed',
    ],
    flag,
  ),
  ...all(
    [
      'at',
      'focusResult',
      'focusChange',
      'focusAgeMs',
      'lifecycleAgeMs',
      'playbacks',
      'pendingPlaybacks',
      'reads',
      'frames',
      'outstanding',
      'dropped',
      'inputType',
      'sampleRate',
      'audioMode',
      'desiredInputType',
      'desiredOutputType',
      'permissionAgeMs',
      'readResult',
      'nonSilent',
      'lastFrameAgeMs',
      'call',
      'elapsedMs',
      'sdk',
      'suppressed',
    ],
    numberWithin(-10_000, 2 ** 48),
  ),
  selection: word(SELECTIONS),
  stage: word(ANDROID_AUDIO_STAGES),
  readFailure: word(['none', 'read', 'convert', 'bridge_overrun']),
  failureCode: word(ANDROID_AUDIO_FAILURE_CODES),
  method: word(NATIVE_AUDIO_METHODS.filter((method) => method !== 'resumeAfterBroadcastPicker')),
  permissionPending: word(['none', 'microphone', 'bluetooth', 'notifications', 'notification_resume']),
  exceptionType: word([
    'SecurityException',
    'IllegalStateException',
    'IllegalArgumentException',
    'ForegroundServiceStartNotAllowedException',
    'other',
  ]),
  ...all(['inputs', 'outputs', 'actualOutputs'], deviceTypes),
  trail: trailOf(ANDROID_AUDIO_STAGES, numberWithin(0, 86_400_000), numberWithin(-10_000, 10_000), {
    needsNumbers: true,
  }),
}

/**
 * `platform` is a constant and not among the listed fields, so a snapshot can't replace it. It is
 * there even when the snapshot is empty or missing, which means each native call reported on
 * Android carries it.
 */
export const sanitizeAndroidAudioSnapshot = (snapshot: unknown): Fields => ({
  platform: 'android',
  ...keepListedFields(snapshot, ANDROID_SNAPSHOT),
})

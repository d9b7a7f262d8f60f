/**
 * Why an Android phone's sound was not ready when a task wanted to start: kept beside the error until
 * the report on that start asks for it.
 */
import type { AndroidStartFailureRecorder, MobileAudioStateEvent } from '../../types'

/**
 * Remembers the latest native audio states and, when a start fails, freezes them with the app's
 * own state as JSON tied to the error object. The report later takes that text by passing the same
 * error. States belong to each recorder, while the texts and the count of those handed out are
 * shared by the whole module.
 */
const MAX_STATES = 3
const MAX_SNAPSHOTS = 3
const MAX_AGE_MS = 86_400_000

const STATES = ['interrupted', 'ready', 'failed']
const ERROR_CODES = [
  'interruption_requires_resume',
  'native_audio_capture_failed',
  'native_audio_route_not_ready',
  'bluetooth_recovery_fallback',
]
const FLAGS = [
  'switching',
  'selecting',
  'native_owner_active',
  'needs_resume',
  'microphone',
  'internal',
  'initialized',
  'ui_foreground',
]

/**
 * Returns a word from the list or 'unknown', so unexpected text never reaches the report.
 */
const knownWord = (value: unknown, words: readonly string[]): string =>
  words.find((word) => word === value) ?? 'unknown'
const wordOrNone = (value: unknown, words: readonly string[]): string =>
  value === undefined || value === null ? 'none' : knownWord(value, words)

/**
 * Weak keys let an error nobody asks about be collected together with its text.
 */
const texts = new WeakMap<object, string>()
let taken = 0

export function createAndroidStartFailureRecorder(
  now: () => number = () => performance.now(),
): AndroidStartFailureRecorder {
  let states: { event: MobileAudioStateEvent; at: number }[] = []

  const describeStates = (): object[] =>
    states.map(({ event, at }) => ({
      state: knownWord(event.state, STATES),
      error_code: wordOrNone(event.errorCode, ERROR_CODES),
      age_ms: Math.min(MAX_AGE_MS, Math.max(0, Math.round(now() - at))),
    }))

  return {
    recordState(event) {
      states = [...states, { event, at: now() }].slice(-MAX_STATES)
    },
    attach(error, state) {
      const snapshot = {
        schema: 1,
        observed_at_ms: Date.now(),
        device_state: knownWord(state.device_state, ['NO_DEVICE', 'INITIALIZING', 'READY', 'ERROR']),
        recording_state: knownWord(state.recording_state, ['IDLE', 'RECORDING', 'PAUSED']),
        source_type: wordOrNone(state.source_type, ['microphone', 'system', 'mixed']),
        ...Object.fromEntries(FLAGS.map((name) => [name, state[name] === true])),
        native_states: describeStates(),
      }
      // Stored as text, so states recorded later cannot alter it.
      texts.set(error, JSON.stringify(snapshot))
    },
  }
}

/** Once an error, and a few times a page. */
export function takeAndroidStartFailureSnapshot(error: unknown): { android_start_failure?: string } {
  if (typeof error !== 'object' || error === null) return {}
  const text = texts.get(error)
  // Deleted before the limit is checked, so a refused error loses its text too.
  texts.delete(error)
  if (text === undefined || taken >= MAX_SNAPSHOTS) return {}
  taken += 1
  return { android_start_failure: text }
}

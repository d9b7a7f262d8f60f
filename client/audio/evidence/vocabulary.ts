/** Rows carry positions in these lists, so their order is part of the report's format. */

export const RESUME_EVIDENCE_EVENTS = [
  'unknown',
  'initialize',
  'preference_off',
  'cleanup',
  'device_change',
  'track_ended',
  'health_recovery',
  'selection',
  'rollback',
  'queued',
  'switch_begin',
  'switch_ready',
  'switch_failed',
  'cleanup_all',
  'cleanup_preserve',
  'validate',
  'force_begin',
  'force_skipped',
  'force_ready',
  'force_failed',
  'resume_begin',
  'resume_end',
  'capture_request',
  'capture_failed',
  'initialize_failed',
  'prepare_begin',
  'prepare_result',
  'prepare_commit',
  'prepare_discard',
  'prepare_pending',
] as const

/**
 * Follows the list, so a new entry there widens this type by itself.
 */
export type EvidenceEvent = (typeof RESUME_EVIDENCE_EVENTS)[number]

/**
 * A separate numbering from the events: 'cleanup' is 3 there and 11 here, so a number means
 * something only together with its list. Insert in the middle and the later words shift; append
 * and the old positions stay. Lookup takes plain strings, so the compiler does not catch a
 * misspelt word, which turns into 0 like 'unknown'.
 */
export const RESUME_EVIDENCE_WORDS = [
  'unknown',
  'initialize',
  'microphone_on',
  'microphone_off',
  'system_on',
  'system_off',
  'select_input',
  'restore_previous',
  'fallback_default',
  'device_change',
  'force',
  'cleanup',
  'capture',
  'track_settings',
  'listeners',
  'analyzer',
  'system_detection',
  'pipeline',
  'device_not_ready',
  'no_stream',
  'no_tracks',
  'ended',
  'mixed_ended',
  'no_context',
  'closed_context',
  'valid',
  'capture_microphone',
  'capture_system',
  'system_no_tracks',
  'mixed_graph',
  'enumerate_inputs',
  'enumerate_outputs',
  'no_input_devices',
  'initialize_selection',
  'acquired',
  'rejected',
  'timeout',
  'canceled',
  'busy',
  'superseded',
  'pause',
  'stop',
  'cleanup_cancel',
] as const

/**
 * The first two entries are outcomes that errorPosition depends on: 0 for no error, 1 for a name
 * not listed. 'NotAllowedError' gives 3, while 'PermissionDeniedError' is missing here and gives
 * 1.
 */
export const RESUME_EVIDENCE_ERROR_NAMES = [
  'none',
  'other',
  'Error',
  'NotAllowedError',
  'NotFoundError',
  'NotReadableError',
  'AbortError',
  'InvalidStateError',
  'OverconstrainedError',
  'NotSupportedError',
  'TypeError',
  'SecurityError',
] as const

/**
 * Must stay the index of 'other' above. It is also the floor for a missing name, which is looked
 * up as '' and not found.
 */
const OTHER_ERROR = 1

/** 0 for a word that the list lacks. */
export const wordPosition = (word: string): number =>
  Math.max(0, (RESUME_EVIDENCE_WORDS as readonly string[]).indexOf(word))

/** At least 1: zero means that there was no error. */
export const errorPosition = (name: string | undefined): number =>
  Math.max(OTHER_ERROR, (RESUME_EVIDENCE_ERROR_NAMES as readonly string[]).indexOf(name ?? ''))

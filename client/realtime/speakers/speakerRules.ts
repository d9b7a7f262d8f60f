/** What a valid speaker, name, colour and edit is; default names and colours; the order of speakers. */
import type { RealtimeSpeaker, SentenceRef } from './types'

/** The speaker of sentences without a usable one. It can be renamed, never deleted. */
export const DEFAULT_REALTIME_SPEAKER_ID = '0'
export const DEFAULT_REALTIME_SPEAKER_NAME = 'Default Speaker'
export const DEFAULT_REALTIME_SPEAKER_COLOR = '#000000'

export const DEFAULT_SPEAKER_COLORS = [
  '#000000',
  '#ff4757',
  '#5dade2',
  '#a55eea',
  '#2ed573',
  '#636e72',
  '#ff6b81',
  '#85c1e9',
  '#bb8fce',
  '#7bed9f',
] as const

export const SPEAKER_ID_MAX_LENGTH = 50
export const SPEAKER_OPERATION_ID_MAX_LENGTH = 64
export const SPEAKER_ALIAS_MAX_LENGTH = 50
export const SPEAKER_COLOR_MAX_LENGTH = 10
export const SPEAKER_SENTENCE_REFS_MAX_COUNT = 2000

/** Ids are compared and stored trimmed. Only text and numbers name a speaker. */
export function normalizeRealtimeSpeakerId(value: unknown): string {
  return typeof value === 'string' ? value.trim() : typeof value === 'number' ? String(value) : ''
}

const hasLength = (value: unknown, maximum: number): boolean => {
  const { length } = normalizeRealtimeSpeakerId(value)
  return length > 0 && length <= maximum
}

export const isValidSpeakerId = (value: unknown): boolean => hasLength(value, SPEAKER_ID_MAX_LENGTH)

export const isValidSpeakerOperationId = (value: unknown): boolean =>
  hasLength(value, SPEAKER_OPERATION_ID_MAX_LENGTH)

export const isValidSpeakerAlias = (value: unknown): boolean => hasLength(value, SPEAKER_ALIAS_MAX_LENGTH)

export const isValidSpeakerColor = (value: unknown): boolean =>
  hasLength(value, SPEAKER_COLOR_MAX_LENGTH) && /^#[\da-f]{6}$/i.test(normalizeRealtimeSpeakerId(value))

export const isValidSpeakerSentenceRefBatch = (refs: readonly SentenceRef[]): boolean =>
  refs.length > 0 && refs.length <= SPEAKER_SENTENCE_REFS_MAX_COUNT

/** Numbered speakers are called by their number, all others by their place in the list. */
export function getDefaultRealtimeSpeakerName(id: unknown, position: number): string {
  const speakerId = normalizeRealtimeSpeakerId(id)
  if (speakerId === DEFAULT_REALTIME_SPEAKER_ID) return DEFAULT_REALTIME_SPEAKER_NAME
  return `Speaker ${/^[1-9]\d*$/.test(speakerId) ? speakerId : position + 1}`
}

export function getDefaultSpeakerColor(position: number): string {
  const index = Number.isInteger(position) && position >= 0 ? position : 0
  return DEFAULT_SPEAKER_COLORS[index % DEFAULT_SPEAKER_COLORS.length]!
}

/** The default speaker first, then numbers in their order, then all other ids in text order. */
export function sortRealtimeSpeakers(speakers: readonly RealtimeSpeaker[]): RealtimeSpeaker[] {
  return speakers
    .map((speaker) => ({ ...speaker }))
    .sort((a, b) => {
      const [first, second] = [rank(a.id), rank(b.id)]
      if (first !== second) return first - second
      return first === NUMBERED ? Number(a.id) - Number(b.id) : a.id.localeCompare(b.id)
    })
}

const NUMBERED = 1

function rank(id: string): number {
  if (id === DEFAULT_REALTIME_SPEAKER_ID) return 0
  return id.trim() !== '' && Number.isFinite(Number(id)) ? NUMBERED : 2
}

/** The user's choice for the sentence, else the recognised speaker; deleted and missing ones become "0". */
export function resolveEffectiveSpeakerId(choice: {
  readonly rawSpeakerId?: unknown
  readonly overrideSpeakerId?: unknown
  readonly deletedSpeakerIds: Iterable<string>
}): string {
  const speakerId =
    normalizeRealtimeSpeakerId(choice.overrideSpeakerId) || normalizeRealtimeSpeakerId(choice.rawSpeakerId)
  for (const deleted of choice.deletedSpeakerIds) {
    if (normalizeRealtimeSpeakerId(deleted) === speakerId) return DEFAULT_REALTIME_SPEAKER_ID
  }
  return speakerId || DEFAULT_REALTIME_SPEAKER_ID
}

export const canRenameRealtimeSpeaker = isValidSpeakerId

export const canDeleteRealtimeSpeaker = (speakerId: unknown): boolean =>
  isValidSpeakerId(speakerId) && normalizeRealtimeSpeakerId(speakerId) !== DEFAULT_REALTIME_SPEAKER_ID

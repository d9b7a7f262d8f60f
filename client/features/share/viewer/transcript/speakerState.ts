/** What the presenter has changed about the speakers, and how the viewer's list of them follows from it. */
import type { ShareSpeakerStateMessage } from '@shared/service/shareSocket'
import { fieldsOf } from '@shared/util/record'
import {
  buildRealtimeSentenceRefKey,
  DEFAULT_REALTIME_SPEAKER_COLOR,
  DEFAULT_REALTIME_SPEAKER_ID as DEFAULT_ID,
  getDefaultRealtimeSpeakerName,
  getDefaultSpeakerColor,
  isValidSpeakerAlias,
  isValidSpeakerColor,
  normalizeRealtimeSegmentIndex,
  normalizeRealtimeSpeakerId,
  type RealtimeSpeaker,
  resolveEffectiveSpeakerId,
  sortRealtimeSpeakers,
} from '@/realtime/speakers'

/**
 * An undefined alias or color means that the presenter gave no valid one; the speaker list then
 * falls back to a default.
 */
export interface ShareSpeakerProfile {
  readonly speakerId: string
  readonly alias: string | undefined
  readonly color: string | undefined
  readonly status: 'ACTIVE' | 'DELETED'
}

/**
 * Treated as immutable: a change yields a new object, and returning the same one tells the caller
 * that nothing has to be applied again.
 */
export interface ViewerSpeakerState {
  /**
   * An id is in here or among the deleted ones, not in both; `withProfiles` moves it from one to
   * the other.
   */
  readonly profiles: ReadonlyMap<string, ShareSpeakerProfile>
  readonly deletedSpeakerIds: ReadonlySet<string>
  /** A sentence's ref key to the speaker that it was moved to. */
  readonly overrides: ReadonlyMap<string, string>
}

export const NO_SPEAKER_CHANGES: ViewerSpeakerState = {
  profiles: new Map(),
  deletedSpeakerIds: new Set(),
  overrides: new Map(),
}

/**
 * An entry without a usable id or with an unknown status is dropped whole, while an invalid alias
 * or color costs only that field.
 */
export function normalizeShareSpeakerProfile(entry: unknown): ShareSpeakerProfile | null {
  const { speakerId: id, alias, color, status } = fieldsOf(entry)
  const speakerId = normalizeRealtimeSpeakerId(id)
  if (!speakerId || (status !== 'ACTIVE' && status !== 'DELETED')) return null
  return {
    speakerId,
    alias: isValidSpeakerAlias(alias) ? String(alias).trim() : undefined,
    color: isValidSpeakerColor(color) ? String(color).trim() : undefined,
    status,
  }
}

/**
 * Copies both collections first, as the given state may be the shared `NO_SPEAKER_CHANGES`.
 * Entries apply in order, so the last one for an id wins, and an active profile brings a deleted
 * speaker back.
 */
function withProfiles(state: ViewerSpeakerState, entries: readonly unknown[]): ViewerSpeakerState {
  const [profiles, deletedSpeakerIds] = [new Map(state.profiles), new Set(state.deletedSpeakerIds)]
  for (const profile of entries.map(normalizeShareSpeakerProfile)) {
    if (profile?.status === 'ACTIVE') {
      profiles.set(profile.speakerId, profile)
      deletedSpeakerIds.delete(profile.speakerId)
    } else if (profile) {
      profiles.delete(profile.speakerId)
      deletedSpeakerIds.add(profile.speakerId)
    }
  }
  return { ...state, profiles, deletedSpeakerIds }
}

function withOverrides(state: ViewerSpeakerState, moved: ShareSpeakerStateMessage['overrides']) {
  // Returns the very same state, which spares the transcript a pass over its speakers.
  if (!moved?.length) return state
  const overrides = new Map(state.overrides)
  for (const { sentenceId, segmentIndex, speakerId } of moved) {
    const key = buildRealtimeSentenceRefKey(sentenceId, normalizeRealtimeSegmentIndex(segmentIndex))
    const speaker = normalizeRealtimeSpeakerId(speakerId)
    // An unusable speaker id leaves an earlier correction of that sentence as it was.
    if (speaker) overrides.set(key, speaker)
  }
  return { ...state, overrides }
}

const deletion = (speakerId: unknown) => ({ speakerId, status: 'DELETED' })

export function reduceShareSpeakerState(
  state: ViewerSpeakerState,
  message: ShareSpeakerStateMessage,
): ViewerSpeakerState {
  const { profiles = [], deletedSpeakerIds = [], sentenceRefs = [], speakerId } = message
  switch (message.kind) {
    case 'snapshot':
      // Names and deletions start afresh, but corrections are kept, since a snapshot carries none
      // and the sentences are asked about afterwards. Deletions come last, so an id listed in both
      // ends up deleted.
      return withProfiles({ ...NO_SPEAKER_CHANGES, overrides: state.overrides }, [
        ...profiles,
        ...deletedSpeakerIds.map(deletion),
      ])
    case 'profile_upsert':
      return withProfiles(state, [message.profile])
    case 'speaker_deleted':
      return withProfiles(state, [deletion(speakerId)])
    case 'paragraph_override':
      return withOverrides(
        state,
        sentenceRefs.map((ref) => ({ ...ref, speakerId })),
      )
    default:
      // Takes every other kind, among them `override_snapshot`, the answer to a speaker sync.
      return withOverrides(state, message.overrides)
  }
}

export const resolveViewerSentenceSpeaker = (
  state: ViewerSpeakerState,
  refKey: string,
  rawSpeakerId: string,
) =>
  resolveEffectiveSpeakerId({
    rawSpeakerId,
    overrideSpeakerId: state.overrides.get(refKey),
    deletedSpeakerIds: state.deletedSpeakerIds,
  })

/**
 * Seen speakers come first, so default colors follow the order of appearance; a profile nobody has
 * spoken under yet is listed too.
 */
export function buildViewerSpeakerList(
  state: ViewerSpeakerState,
  seenIds: Iterable<string>,
): RealtimeSpeaker[] {
  const { profiles, deletedSpeakerIds } = state
  // Deleted and empty ids turn into the default speaker, and the `Set` below merges them into one
  // entry.
  const ids = [...seenIds, ...profiles.keys(), ...deletedSpeakerIds].map((id) =>
    !id || deletedSpeakerIds.has(id) ? DEFAULT_ID : id,
  )
  let colored = 0
  return sortRealtimeSpeakers(
    [...new Set(ids)].map((id, position) => {
      // The default speaker uses up no color: for default, "a" and "b" the latter two get 0 and 1.
      // The number is taken even if the profile has its own color, so choosing one doesn't shift
      // the colors of the others.
      const color = id === DEFAULT_ID ? DEFAULT_REALTIME_SPEAKER_COLOR : getDefaultSpeakerColor(colored++)
      const profile = profiles.get(id)
      return {
        id,
        name: profile?.alias ?? getDefaultRealtimeSpeakerName(id, position),
        color: profile?.color ?? color,
      }
    }),
  )
}

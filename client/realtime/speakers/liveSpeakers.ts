/** The speakers of the live task: who was heard, what the user changed, and which edits are under way. */
import { computed, shallowRef } from 'vue'
import { buildRealtimeSentenceRefKey } from './sentenceRefs'
import {
  DEFAULT_REALTIME_SPEAKER_COLOR,
  DEFAULT_REALTIME_SPEAKER_ID,
  getDefaultRealtimeSpeakerName,
  getDefaultSpeakerColor,
  normalizeRealtimeSpeakerId,
  resolveEffectiveSpeakerId,
  sortRealtimeSpeakers,
} from './speakerRules'
import type {
  RealtimeSpeaker,
  RealtimeSpeakerProfile,
  RealtimeSpeakerState,
  SentenceSpeakerOverride,
  SpokenSentence,
} from './types'

/** A speaker on its way into the list; what is missing gets its default there. */
export interface SpeakerInput {
  readonly id?: unknown
  readonly name?: string | null
  readonly color?: string | null
}

const DELETED = 'DELETED'

const isDefault = (id: string): boolean => id === DEFAULT_REALTIME_SPEAKER_ID

/**
 * Builds the list anew. Entries without a usable id or with a deleted one are dropped, and of
 * several with the same id the last wins, so callers change a speaker by appending it to the
 * current list.
 */
function normalizeSpeakers(
  entries: readonly SpeakerInput[],
  deleted: ReadonlySet<string>,
): RealtimeSpeaker[] {
  const speakers = new Map<string, RealtimeSpeaker>()
  /** Place of each speaker on the palette, which the default speaker doesn't use. */
  const places = new Map<string, number>()
  // The position also counts skipped and repeated entries. An unnumbered id without a name at
  // position 2 becomes "Speaker 3", and keeps that name once it is stored.
  for (const [position, entry] of entries.entries()) {
    const id = normalizeRealtimeSpeakerId(entry.id)
    if (!id || deleted.has(id)) continue
    // A repeated id keeps its first place, so it doesn't shift the colours of the speakers after
    // it.
    if (!isDefault(id) && !places.has(id)) places.set(id, places.size)
    speakers.set(id, {
      id,
      name: entry.name?.trim() || getDefaultRealtimeSpeakerName(id, position),
      color:
        entry.color ||
        (isDefault(id) ? DEFAULT_REALTIME_SPEAKER_COLOR : getDefaultSpeakerColor(places.get(id)!)),
    })
  }
  return sortRealtimeSpeakers([...speakers.values()])
}

const overrideKey = (override: SentenceSpeakerOverride): string =>
  buildRealtimeSentenceRefKey(override.asrSentenceId, override.segmentIndex)

/**
 * Each call has state of its own. The refs are shallow, so a change must assign a new array;
 * altering one in place would not reach the computed values.
 */
export function createLiveSpeakers() {
  const speakers = shallowRef<readonly RealtimeSpeaker[]>([])
  const realtimeSpeakerProfiles = shallowRef<readonly RealtimeSpeakerProfile[]>([])
  const realtimeSentenceSpeakerOverrides = shallowRef<readonly SentenceSpeakerOverride[]>([])
  const deletedRealtimeSpeakerIds = shallowRef<readonly string[]>([])
  const deletedIds = computed(() => new Set(deletedRealtimeSpeakerIds.value))
  const overridesByRef = computed(
    () =>
      new Map(realtimeSentenceSpeakerOverrides.value.map((override) => [overrideKey(override), override])),
  )
  const pendingEdits = new Set<Promise<void>>()

  // Replaces the whole list, so callers pass the current speakers along. Deletions must be
  // recorded before, since the list is filtered by them.
  function updateSpeakers(entries: readonly SpeakerInput[]): void {
    speakers.value = normalizeSpeakers(entries, deletedIds.value)
  }

  function ensureDefaultSpeaker(): void {
    if (!speakers.value.some((speaker) => isDefault(speaker.id))) {
      updateSpeakers([...speakers.value, { id: DEFAULT_REALTIME_SPEAKER_ID }])
    }
  }

  /** Called for every recognition result, so a known speaker costs a look at a short list. */
  function upsertSpeaker(value: unknown): void {
    const id = normalizeRealtimeSpeakerId(value)
    // Sentences of a deleted speaker resolve to the default one, which therefore has to be in the
    // list.
    if (deletedIds.value.has(id)) return ensureDefaultSpeaker()
    if (!id || speakers.value.some((speaker) => speaker.id === id)) return
    // Hearing "3" and then "1" gives places 0 and 1, so "#000000" and "#ff4757". The colour is
    // stored with the speaker, and sorting doesn't change it.
    const place = speakers.value.filter((speaker) => !isDefault(speaker.id)).length
    const color = isDefault(id) ? DEFAULT_REALTIME_SPEAKER_COLOR : getDefaultSpeakerColor(place)
    updateSpeakers([...speakers.value, { id, color }])
  }

  function upsertRealtimeSpeakerProfile(profile: RealtimeSpeakerProfile): void {
    const id = normalizeRealtimeSpeakerId(profile.speakerId)
    if (!id) return
    realtimeSpeakerProfiles.value = [
      ...realtimeSpeakerProfiles.value.filter((stored) => stored.speakerId !== id),
      { ...profile, speakerId: id },
    ]
    if (profile.status === DELETED) return
    const current = speakers.value.find((speaker) => speaker.id === id)
    // A missing alias or colour keeps what is shown now: "Ann" updated with only "#445566" stays
    // "Ann".
    const changed = {
      id,
      name: profile.alias || current?.name || id,
      color: profile.color || current?.color || DEFAULT_REALTIME_SPEAKER_COLOR,
    }
    updateSpeakers([...speakers.value, changed])
  }

  // Merges into the stored overrides: sentences not mentioned keep theirs, and the last override
  // for the same sentence and segment wins.
  function setRealtimeSentenceSpeakerOverrides(overrides: readonly SentenceSpeakerOverride[]): void {
    const merged = new Map(overridesByRef.value)
    for (const override of overrides) merged.set(overrideKey(override), override)
    realtimeSentenceSpeakerOverrides.value = [...merged.values()]
  }

  function setRealtimeSpeakerState(state: RealtimeSpeakerState): void {
    const profiles = state.profiles ?? []
    const gone = [
      ...(state.deletedSpeakerIds ?? []),
      ...profiles.filter((profile) => profile.status === DELETED).map((profile) => profile.speakerId),
    ].map(normalizeRealtimeSpeakerId)
    // Set before the list is rebuilt below, which filters by these ids. The default speaker is
    // kept out because deleted speakers fall back to it.
    deletedRealtimeSpeakerIds.value = [...new Set(gone)].filter((id) => id && !isDefault(id))
    // Emptied first because the setter merges; overrides of the previous state would otherwise
    // survive.
    realtimeSentenceSpeakerOverrides.value = []
    setRealtimeSentenceSpeakerOverrides(state.overrides ?? [])

    const stored = profiles
      .filter((profile) => profile.status !== DELETED)
      .map((profile) => ({ ...profile, speakerId: normalizeRealtimeSpeakerId(profile.speakerId) }))
      .filter((profile) => profile.speakerId)
    const byId = new Map(stored.map((profile) => [profile.speakerId, profile]))
    realtimeSpeakerProfiles.value = [...byId.values()]
    // Speakers heard without a profile stay as they are. Those with one are replaced entirely, so
    // without an alias the name becomes the id, whatever was shown before.
    updateSpeakers([
      ...speakers.value.filter((speaker) => !byId.has(speaker.id)),
      ...realtimeSpeakerProfiles.value.map((profile) => ({
        id: profile.speakerId,
        name: profile.alias || profile.speakerId,
        color: profile.color || DEFAULT_REALTIME_SPEAKER_COLOR,
      })),
    ])
  }

  function markRealtimeSpeakerDeleted(value: unknown): void {
    const id = normalizeRealtimeSpeakerId(value)
    if (!id || isDefault(id)) return
    if (!deletedIds.value.has(id)) deletedRealtimeSpeakerIds.value = [...deletedRealtimeSpeakerIds.value, id]
    realtimeSpeakerProfiles.value = realtimeSpeakerProfiles.value.filter(
      (profile) => profile.speakerId !== id,
    )
    // Passing the same list again drops the speaker, as its id is now among the deleted ones.
    updateSpeakers(speakers.value)
    ensureDefaultSpeaker()
  }

  function resolveRealtimeSentenceSpeaker(sentence: SpokenSentence): string {
    // The first reference of a merged sentence decides; without references, or with an empty list,
    // the sentence's own ids do.
    const ref = sentence.sentenceRefs?.[0] ?? sentence
    const override = Number.isInteger(ref.sentenceId)
      ? overridesByRef.value.get(buildRealtimeSentenceRefKey(ref.sentenceId!, ref.segmentIndex))
      : undefined
    // With an override of 5:0 to "1", sentence 5 heard as "3" gives "1". If "1" is deleted, the
    // result is "0", not "3".
    return resolveEffectiveSpeakerId({
      rawSpeakerId: sentence.speaker || sentence.source?.speaker,
      overrideSpeakerId: override?.speakerId,
      deletedSpeakerIds: deletedIds.value,
    })
  }

  function trackRealtimeSpeakerOperation<T>(edit: Promise<T>): Promise<T> {
    // Both outcomes become a plain success that removes the entry, so a failed edit can't make the
    // wait below fail. The caller still gets the original promise with its error.
    const settled: Promise<void> = edit.then(
      () => void pendingEdits.delete(settled),
      () => void pendingEdits.delete(settled),
    )
    pendingEdits.add(settled)
    return edit
  }

  /** A stop waits here, also for edits that begin while it waits. */
  async function waitForRealtimeSpeakerOperations(): Promise<void> {
    // Each entry is removed before its promise resolves, so after a round only edits added
    // meanwhile are left to wait for.
    while (pendingEdits.size > 0) await Promise.all(pendingEdits)
  }

  function resetSpeakers(): void {
    speakers.value = []
    realtimeSpeakerProfiles.value = []
    realtimeSentenceSpeakerOverrides.value = []
    deletedRealtimeSpeakerIds.value = []
  }

  return {
    speakers,
    realtimeSpeakerProfiles,
    realtimeSentenceSpeakerOverrides,
    deletedRealtimeSpeakerIds,
    upsertSpeaker,
    updateSpeakers,
    setRealtimeSpeakerState,
    upsertRealtimeSpeakerProfile,
    setRealtimeSentenceSpeakerOverrides,
    markRealtimeSpeakerDeleted,
    resolveRealtimeSentenceSpeaker,
    trackRealtimeSpeakerOperation,
    waitForRealtimeSpeakerOperations,
    resetSpeakers,
  }
}

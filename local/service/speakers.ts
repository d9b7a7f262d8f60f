/*
 * Keeps, for each task, the corrections that users make to its speakers, and works out from them
 * who a sentence belongs to. Profiles, moved sentences and deleted ids lie in one state object,
 * which the functions change in place. What was heard isn't rewritten: `speakerOf` applies moves
 * first and deletions second whenever it is asked.
 */
import type { SentenceRef, SentenceSpeakerOverride as Override } from '../../src/shared/service/speakers'
import type { World } from './world'

interface Profile {
  speakerId: string
  alias?: string
  color?: string
  status: 'ACTIVE' | 'DELETED'
}

/** What a user changed about the speakers of a task. */
export interface SpeakerState {
  profiles: Profile[]
  overrides: Override[]
  deletedSpeakerIds: string[]
}

export const DEFAULT_SPEAKER = '0'

export const speakersOf = (world: World, taskId: number): SpeakerState =>
  world.area(`speakers of task ${taskId}`, () => ({ profiles: [], overrides: [], deletedSpeakerIds: [] }))

export function putProfile(state: SpeakerState, changes: Omit<Profile, 'status'>): Profile {
  const known = state.profiles.find(({ speakerId }) => speakerId === changes.speakerId)
  // The changes lie over the known profile, so an alias that isn't mentioned survives. The status
  // comes last and is set in any case.
  const profile: Profile = { ...known, ...changes, status: 'ACTIVE' }
  state.profiles = [...state.profiles.filter((one) => one !== known), profile]
  return profile
}

export function moveSentences(state: SpeakerState, refs: SentenceRef[], speakerId: string): Override[] {
  const isMoved = (one: Override): boolean =>
    refs.some((ref) => ref.sentenceId === one.asrSentenceId && ref.segmentIndex === one.segmentIndex)
  const moved = refs.map(({ sentenceId, segmentIndex }) => ({
    asrSentenceId: sentenceId,
    segmentIndex,
    speakerId,
  }))
  // Earlier moves of the same sentences are taken out first. `speakerOf` takes the first match, so
  // an old move left in front would win over the new one.
  state.overrides = [...state.overrides.filter((one) => !isMoved(one)), ...moved]
  return moved
}

/** What a deleted speaker said belongs to the default speaker. */
export function deleteSpeaker(state: SpeakerState, speakerId: string): void {
  state.profiles = state.profiles.filter((one) => one.speakerId !== speakerId)
  // The id is kept because moves and recognised sentences may still name it.
  if (!state.deletedSpeakerIds.includes(speakerId)) state.deletedSpeakerIds.push(speakerId)
}

export function speakerOf(state: SpeakerState, ref: SentenceRef, heard: string): string {
  const override = state.overrides.find(
    (one) => one.asrSentenceId === ref.sentenceId && one.segmentIndex === ref.segmentIndex,
  )
  const speaker = override?.speakerId ?? heard
  // Checked after the move, as its target may be deleted too: heard as `1`, moved to `2`, with `2`
  // deleted, gives `0`.
  return state.deletedSpeakerIds.includes(speaker) ? DEFAULT_SPEAKER : speaker
}

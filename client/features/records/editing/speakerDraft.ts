/** Staged changes of speakers, in the form in which a draft keeps them. */
import type { TransTaskParagraph } from '@shared/service/records'
import type { Change, Changes } from '@/core/drafts'
import { isValidProfile, type SpeakerProfile, type SpeakerProfiles } from '../detail/speakerProfiles'
import type { RecordSpeakers } from '../detail/useRecordSpeakers'
import type { SpeakerEdits } from './edits'

const SPEAKER = 'speaker:'
const PROFILE = 'profile:'
const COLOR_LENGTH = '#000000'.length

const textOf = (profile?: SpeakerProfile): string => (profile ? `${profile.color} ${profile.alias}` : '')
const profileFrom = (speakerId: string, text: string): SpeakerProfile => ({
  speakerId,
  color: text.slice(0, COLOR_LENGTH),
  alias: text.slice(COLOR_LENGTH + 1),
})

export function speakerChangesOf({ moves, profiles }: SpeakerEdits, speakers: RecordSpeakers): Changes {
  const changes: Record<string, Change> = {}
  for (const { paragraphOrder, storedSpeakerId, speakerId } of moves) {
    changes[SPEAKER + paragraphOrder] = { from: storedSpeakerId, to: speakerId }
  }
  for (const profile of profiles) {
    const stored = speakers.baseProfiles.value.get(profile.speakerId)
    changes[PROFILE + profile.speakerId] = { from: textOf(stored), to: textOf(profile) }
  }
  return changes
}

/**
 * Without those whose speaker has been changed elsewhere since: that was the later choice. The names that the service
 * has may not be there yet, so a missing one says nothing.
 */
export function stagedSpeakers(
  changes: Changes,
  paragraphs: readonly TransTaskParagraph[],
  baseProfiles: SpeakerProfiles,
): { overrides: Map<number | undefined, string>; profiles: SpeakerProfile[] } {
  const overrides = new Map<number | undefined, string>()
  for (const { paragraphOrder, speakerId = '' } of paragraphs) {
    const change = changes[SPEAKER + paragraphOrder]
    if (change?.from === speakerId.trim()) overrides.set(paragraphOrder, change.to)
  }
  const profiles = Object.entries(changes).flatMap(([key, { from, to }]) => {
    if (!key.startsWith(PROFILE)) return []
    const speakerId = key.slice(PROFILE.length)
    const stored = baseProfiles.get(speakerId)
    return !stored || from === textOf(stored) ? [profileFrom(speakerId, to)] : []
  })
  return { overrides, profiles: profiles.filter(isValidProfile) }
}

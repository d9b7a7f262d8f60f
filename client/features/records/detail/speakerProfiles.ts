/** Names and colours of a record's speakers, with the defaults for those who have none. */
import {
  DEFAULT_REALTIME_SPEAKER_COLOR,
  DEFAULT_REALTIME_SPEAKER_ID,
  getDefaultRealtimeSpeakerName,
  getDefaultSpeakerColor,
  isValidSpeakerAlias,
  isValidSpeakerColor,
  isValidSpeakerId,
} from '@/realtime/speakers'

export interface SpeakerProfile {
  speakerId: string
  alias: string
  color: string
}

export type SpeakerProfiles = ReadonlyMap<string, SpeakerProfile>

/**
 * Makes a new map and leaves the given one as it was. Where an id occurs in both, the added
 * profile wins, because later entries overwrite earlier ones.
 */
export const withProfiles = (profiles: SpeakerProfiles, added: readonly SpeakerProfile[]): SpeakerProfiles =>
  new Map([...profiles, ...added.map((one) => [one.speakerId, one] as const)])

export const isValidProfile = ({ speakerId, alias, color }: SpeakerProfile): boolean =>
  isValidSpeakerId(speakerId) && isValidSpeakerAlias(alias) && isValidSpeakerColor(color)

/** `inUse` holds the speakers in the order in which they first speak, which decides the defaults. */
export function profileOf(
  speakerId: string,
  profiles: SpeakerProfiles,
  inUse: readonly string[],
): SpeakerProfile {
  const stored = profiles.get(speakerId)
  const isDefault = speakerId === DEFAULT_REALTIME_SPEAKER_ID
  const position = inUse.indexOf(speakerId)
  // Somebody who hasn't spoken has no position to be numbered by and goes by the bare id; the
  // default speaker gets its name even then.
  const name = position < 0 && !isDefault ? speakerId : getDefaultRealtimeSpeakerName(speakerId, position)
  // The default speaker is taken out before counting, so its presence doesn't shift the colours of
  // the others.
  const color = isDefault
    ? DEFAULT_REALTIME_SPEAKER_COLOR
    : getDefaultSpeakerColor(inUse.filter((id) => id !== DEFAULT_REALTIME_SPEAKER_ID).indexOf(speakerId))
  // Uses `||` so that a stored name or colour of mere spaces gives way to the default as well.
  return { speakerId, alias: stored?.alias.trim() || name, color: stored?.color.trim() || color }
}

const isNumber = (id: string): boolean => /^\d+$/.test(id.trim())

/**
 * Numeric ids come first, by value, so 2 precedes 10. Equal values such as `2` and `02` give 0 and
 * fall through to the text comparison, as do ids that aren't numbers.
 */
export const sortRecordSpeakerIds = (ids: readonly string[]): string[] =>
  [...ids].sort(
    (a, b) =>
      Number(isNumber(b)) - Number(isNumber(a)) ||
      (isNumber(a) && Number(a) - Number(b)) ||
      a.localeCompare(b, undefined, { numeric: true }),
  )

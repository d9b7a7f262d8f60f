/**
 * When speech is too old to be heard. Waiting for an earlier sentence doesn't count: translations queue up in
 * a lively talk, and losing one is worse than hearing it late. Speech grows old
 * - on the line: what comes in before the answer to a ping was under way for up to as long as that question,
 * - in silence: it could have been heard, but its context was suspended or its speaker did not answer,
 * - without a line: after a gap, the user hears what is said now and not what was said before it.
 */
const MAX_SPEECH_AGE_MS = 3000

export const isTooOld = (ageMs: number): boolean => ageMs > MAX_SPEECH_AGE_MS

/** What an edit of a record amounts to, in the shape that the service takes. */
import type { ParagraphEdit, ParagraphEdits, TransTaskParagraph } from '@shared/service/records'
import { DEFAULT_REALTIME_SPEAKER_ID, isValidSpeakerId } from '@/realtime/speakers'
import { isValidProfile, profileOf, type SpeakerProfile } from '../detail/speakerProfiles'
import type { RecordSpeakers } from '../detail/useRecordSpeakers'
import type { ChangedDraft } from './useDraftTexts'

/**
 * Works out what has to be saved and shapes it as one request body. Staged speakers are first
 * compared with the stored ones, which leaves only real differences. These are then checked
 * against the limits. Last, they are joined with the corrected texts, so that a paragraph changed
 * in several ways is still sent as a single entry.
 */
const MAX_PROFILE_EDITS = 500

export interface SpeakerEdits {
  moves: { paragraphOrder: number; storedSpeakerId: string; speakerId: string }[]
  profiles: SpeakerProfile[]
}

export function collectSpeakerEdits(
  paragraphs: readonly TransTaskParagraph[],
  speakers: RecordSpeakers,
): SpeakerEdits {
  const base = speakers.baseProfiles.value
  const inUse = speakers.inUse.value
  const overrides = speakers.overrides.value
  const staged = paragraphs.filter(({ paragraphOrder }) => overrides.has(paragraphOrder))
  // An override back to the stored speaker is no move, so choosing another speaker and then the
  // first one again leaves nothing to save. A missing stored id counts as an empty one.
  const moves = staged.flatMap(({ paragraphOrder, speakerId: stored = '' }) => {
    const storedSpeakerId = stored.trim()
    const speakerId = overrides.get(paragraphOrder)
    const isMoved = paragraphOrder !== undefined && speakerId && speakerId !== storedSpeakerId
    return isMoved ? [{ paragraphOrder, storedSpeakerId, speakerId }] : []
  })
  const profiles = inUse.map(speakers.currentProfile).filter(({ speakerId, alias, color }) => {
    const before = profileOf(speakerId, base, inUse)
    // Listed even when nobody has touched it, so it counts as a change until `baseProfiles` has an
    // entry for it.
    const isUnsavedDefault = speakerId === DEFAULT_REALTIME_SPEAKER_ID && !base.has(speakerId)
    return alias !== before.alias || color !== before.color || isUnsavedDefault
  })
  return { moves, profiles }
}

export const areValidSpeakerEdits = ({ moves, profiles }: SpeakerEdits): boolean =>
  profiles.length <= MAX_PROFILE_EDITS &&
  profiles.every(isValidProfile) &&
  moves.every(({ speakerId }) => isValidSpeakerId(speakerId))

export function buildParagraphEdits(
  paragraphs: readonly TransTaskParagraph[],
  changed: readonly ChangedDraft[],
  { moves, profiles }: SpeakerEdits,
): ParagraphEdits {
  const ids = new Map(paragraphs.map((one) => [one.paragraphOrder, one.paragraphId ?? one.id]))
  const edits = new Map<number, ParagraphEdit>()
  // Merges by paragraph: a new source text and a new speaker for paragraph 3 end up in one entry
  // with both fields.
  function add(paragraphOrder: number, change: Partial<ParagraphEdit>): void {
    const edit = edits.get(paragraphOrder) ?? { paragraphId: ids.get(paragraphOrder), paragraphOrder }
    edits.set(paragraphOrder, { ...edit, ...change })
  }
  const on = (side: ChangedDraft['side']) => changed.filter((draft) => draft.side === side)

  for (const { paragraphOrder, text } of on('source')) add(paragraphOrder, { sourceText: text })
  for (const { paragraphOrder, text } of on('target')) add(paragraphOrder, { targetText: text })
  for (const { paragraphOrder, speakerId } of moves) add(paragraphOrder, { speakerId })
  // Translations stay apart from the merged entries, because one paragraph can have a text in
  // several languages.
  return {
    paragraphEdits: [...edits.values()],
    sourceEdits: [],
    targetEdits: on('translation').map(({ paragraphOrder, displayLang, text }) => ({
      paragraphOrder,
      targetLang: displayLang,
      targetText: text,
    })),
    speakerProfileEdits: profiles,
  }
}

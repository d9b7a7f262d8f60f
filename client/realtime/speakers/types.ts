import type { SentenceRef } from '@shared/service/speakers'

export type {
  RealtimeSpeakerProfile,
  RealtimeSpeakerState,
  SentenceRef,
  SentenceSpeakerOverride,
} from '@shared/service/speakers'

/** A speaker as it is shown. */
export interface RealtimeSpeaker {
  readonly id: string
  readonly name: string
  /** "#" and six hexadecimal digits. */
  readonly color: string
}

/** What the speaker rules read of a sentence record. */
export interface SpokenSentence {
  readonly sentenceId?: number
  readonly segmentIndex?: number
  /** On sentences that merge several of the service's. */
  readonly sentenceRefs?: readonly SentenceRef[]
  readonly speaker?: string
  readonly source?: { readonly speaker?: string; readonly sentenceEnd?: boolean } | null
}

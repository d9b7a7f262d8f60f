/** One segment of a sentence as the service numbers them. */
export interface SentenceRef {
  readonly sentenceId: number
  readonly segmentIndex: number
}

/** A speaker as it is shown. */
export interface RealtimeSpeaker {
  readonly id: string
  readonly name: string
  /** "#" and six hexadecimal digits. */
  readonly color: string
}

/** What the service keeps about a speaker of a task. */
export interface RealtimeSpeakerProfile {
  readonly speakerId: string
  readonly alias?: string | null
  readonly color?: string | null
  /** "DELETED" marks a deleted speaker. */
  readonly status?: string | null
}

/** A sentence that the user moved to another speaker. */
export interface SentenceSpeakerOverride {
  readonly asrSentenceId: number
  readonly segmentIndex: number
  readonly speakerId: string
}

export interface RealtimeSpeakerState {
  readonly profiles?: readonly RealtimeSpeakerProfile[] | null
  readonly overrides?: readonly SentenceSpeakerOverride[] | null
  readonly deletedSpeakerIds?: readonly string[] | null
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

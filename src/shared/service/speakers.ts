/** The speakers of a live task, as the user has named and corrected them. */
import * as v from 'valibot'
import { anything, defineCall, list, nullish, object, optional } from './contract'

export const sentenceRef = object({ sentenceId: v.number(), segmentIndex: v.number() })
/** One of the service's sentences. */
export type SentenceRef = Readonly<v.InferOutput<typeof sentenceRef>>

const profile = object({
  speakerId: v.string(),
  alias: nullish(v.string()),
  color: nullish(v.string()),
  /** "DELETED" marks a deleted speaker. */
  status: nullish(v.string()),
})
export type RealtimeSpeakerProfile = v.InferOutput<typeof profile>

/** A sentence that the user moved to another speaker. */
const override = object({
  asrSentenceId: v.number(),
  segmentIndex: optional(v.number(), 0),
  speakerId: v.string(),
})
export type SentenceSpeakerOverride = v.InferOutput<typeof override>

const speakerState = object({
  profiles: nullish(list(profile)),
  overrides: nullish(list(override)),
  deletedSpeakerIds: nullish(list(v.string())),
})
export type RealtimeSpeakerState = v.InferOutput<typeof speakerState>

export const getSpeakers = defineCall('GET /trans_task/{id}/realtime/speakers', {
  answer: optional(speakerState, {}),
})

export const updateSpeaker = defineCall('PATCH /trans_task/{id}/realtime/speaker', {
  body: object({ speakerId: v.string(), alias: v.optional(v.string()), color: v.optional(v.string()) }),
  answer: profile,
})

export const updateParagraphSpeaker = defineCall('PATCH /trans_task/{id}/realtime/paragraph/speaker', {
  body: object({ speakerId: v.string(), sentences: list(sentenceRef), operationId: v.string() }),
  answer: optional(list(override), []),
})

export const deleteSpeaker = defineCall('DELETE /trans_task/{id}/realtime/speaker/{speakerId}', {
  answer: anything,
})

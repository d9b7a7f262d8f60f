/** The messages that only a viewer's socket has. Results and speech come as on a live task's socket. */
import * as v from 'valibot'
import { anything, list, object, optional } from './contract'
import type { SpeechSharePublicSession } from './share'
import { sentenceRef } from './speakers'

export const SHARE_VIEWER_SOCKET_PATH = '/api/ws/share-viewer'

/** Sentences that one `share_speaker_sync` may ask about. */
export const SPEAKER_SYNC_MAX_REFS = 200

/** What a viewer says. */
export const viewerMessages = {
  share_viewer_target: object({ targetLang: v.string() }),
  tts_subscribe: object({ enabled: v.boolean(), transTypes: list(v.string()) }),
  share_speaker_sync: object({ requestId: v.string(), sentenceRefs: list(sentenceRef) }),
}
export type ViewerData<Action extends keyof typeof viewerMessages> = v.InferOutput<
  (typeof viewerMessages)[Action]
>

const count = v.pipe(v.number(), v.finite())
export const viewerCount = object({ viewerCount: count, viewerPeak: optional(count) })

/** Ids, names and colours are judged by the rules for speakers, one by one. */
const speakerFields = optional(anything)
const sentence = { sentenceId: v.pipe(v.number(), v.integer()), segmentIndex: speakerFields }

export const speakerState = object({
  schemaVersion: v.literal(1),
  /** `snapshot`, `profile_upsert`, `speaker_deleted`, `paragraph_override` or `override_snapshot`. */
  kind: v.string(),
  profiles: optional(list(anything)),
  deletedSpeakerIds: optional(list(anything)),
  profile: speakerFields,
  speakerId: speakerFields,
  sentenceRefs: optional(list(object(sentence))),
  requestId: optional(v.string()),
  overrides: optional(list(object({ ...sentence, speakerId: speakerFields }))),
})
export type ShareSpeakerStateMessage = v.InferOutput<typeof speakerState>

/** What the service says to viewers alone. */
export type ShareMessage =
  | { action: 'share_status'; data: SpeechSharePublicSession }
  | { action: 'share_viewer_count'; data: v.InferOutput<typeof viewerCount> }
  | { action: 'share_speaker_state'; data: ShareSpeakerStateMessage }

/** What an open record asks for beside itself: its speakers, and summary, export and sharing of a presentation. */
import * as v from 'valibot'
import { anything, defineCall, file, id, list, nullish, object, optional } from './contract'
import { exportRequest, taskAnalysis } from './records'

/**
 * The id becomes text, so 7 and "7" both end up as "7" and can be compared with the text ids in
 * speaker edits. After parsing, a missing alias or colour is '', so test for emptiness and not for
 * undefined.
 */
const speakerProfile = object({
  transTaskId: optional(v.number()),
  speakerId: v.pipe(id, v.transform(String)),
  alias: optional(v.string(), ''),
  color: optional(v.string(), ''),
})
export type TaskSpeakerProfile = v.InferOutput<typeof speakerProfile>

export const getSpeakerProfiles = defineCall('GET /trans_task_speaker_profile/list/{id}', {
  answer: optional(list(speakerProfile), []),
})

export const saveSpeakerProfile = defineCall('POST /trans_task_speaker_profile/save', {
  body: speakerProfile,
  answer: anything,
})

/**
 * The body is the bare list, not an object around it.
 */
export const saveSpeakerProfiles = defineCall('POST /trans_task_speaker_profile/batch_save', {
  body: list(speakerProfile),
  answer: anything,
})

/**
 * Takes nothing but the id in the path, so a single profile cannot be picked out for deletion.
 */
export const deleteSpeakerProfiles = defineCall('DELETE /trans_task_speaker_profile/delete_by_task/{id}', {
  answer: anything,
})

/**
 * Uses the same analysis shape as the user's own tasks, but is addressed by grant. There is no
 * default, so the caller must handle a missing analysis.
 */
export const getSharedRecordAnalysis = defineCall('GET /speech_share/records/{grantId}/analysis', {
  query: object({ tgtLang: v.string() }),
  answer: nullish(taskAnalysis),
})

/**
 * A language sent without its flags counts as unsupported and without a result.
 */
const summaryLanguage = object({
  lang: v.string(),
  supported: optional(v.boolean(), false),
  hasAiResult: optional(v.boolean(), false),
})
export type SummaryLanguageInfo = v.InferOutput<typeof summaryLanguage>

export const getSharedRecordAnalysisLanguages = defineCall(
  'GET /speech_share/records/{grantId}/analysis-languages',
  { answer: optional(list(summaryLanguage), []) },
)

/** Answered once the summary is written. */
export const generateHostSummary = defineCall('POST /speech_share/records/host/{id}/summary/{lang}', {
  answer: anything,
})

/**
 * Takes the same request as `exportTask`; only the path differs, with a grant id in place of a
 * task id.
 */
export const exportSharedRecord = defineCall('POST /speech_share/records/{grantId}/export', {
  body: exportRequest,
  answer: file,
})

/**
 * Missing fields count as off: `{}` reads as not shared and not changeable.
 */
const sharing = object({ enabled: optional(v.boolean(), false), canToggle: optional(v.boolean(), false) })
export type RecordSharing = v.InferOutput<typeof sharing>

export const getHostRecordSharing = defineCall('GET /speech_share/records/host/{id}/sharing', {
  answer: nullish(sharing),
})

/**
 * `canToggle` is answered but never sent. Unlike the read above, this answer may not be null, so
 * the caller can take the new state from it.
 */
export const updateHostRecordSharing = defineCall('PUT /speech_share/records/host/{id}/sharing', {
  body: object({ enabled: v.boolean() }),
  answer: sharing,
})

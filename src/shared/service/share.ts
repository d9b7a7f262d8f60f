/** Presentations: the presenter's share of a running task, and how a viewer finds and enters it. */
import * as v from 'valibot'
import { anything, defineCall, id, list, nullish, object, optional } from './contract'

const word = optional(v.pipe(v.string(), v.trim(), v.nonEmpty()))
const amount = optional(v.pipe(v.number(), v.finite()))
const flag = optional(v.boolean(), false)

const status = v.picklist(['waiting', 'active', 'suspended', 'finalizing', 'closed'])
export type SpeechShareStatus = v.InferOutput<typeof status>

/** Where the share lives, which may be another host than the region's. */
const owner = { apiBaseUrl: word, wsBaseUrl: word }

const sharedFields = {
  shareCode: v.pipe(v.string(), v.nonEmpty()),
  status,
  /** One for each language of the audience. */
  langPairs: optional(list(v.string()), []),
  viewerCount: amount,
  viewerPeak: amount,
}

const session = object({
  ...sharedFields,
  ...owner,
  hostTaskId: nullish(id),
  /** Epoch ms at which a paused share is closed. */
  expiresAt: amount,
  participantMultiplier: amount,
  languageMultiplier: amount,
  billingMultiplier: amount,
})
export type SpeechShareSession = v.InferOutput<typeof session>

export const publicSession = object({
  ...sharedFields,
  /** `host_ended` or `suspend_timeout`. */
  closeReason: word,
  diarizationEnabled: flag,
  /** Seconds. */
  elapsedTime: amount,
  sharedBy: word,
  canViewRecords: flag,
  recordGrantId: nullish(id),
  paragraphSegmentationPolicy: optional(anything),
})
export type SpeechSharePublicSession = v.InferOutput<typeof publicSession>

const noFields = optional(object({}), {})

export const createOrGetSession = defineCall('POST /speech_share/session', {
  body: object({ taskId: id }),
  answer: session,
})

/** An answer without a session ends the presenter's task, so a malformed one must fail instead. */
export const getCurrentSession = defineCall('GET /speech_share/session/current', {
  answer: v.nullish(session, null),
})

export const closeCurrentSession = defineCall('DELETE /speech_share/session/current', { answer: anything })

export const resolvePublicSession = defineCall('GET /speech_share/public/session/{code}/resolve', {
  answer: v.nullish(object({ ...owner, status: optional(status) }), null),
})

export const joinPublicSession = defineCall('POST /speech_share/public/session/{code}/join', {
  body: noFields,
  /** The expiry is in epoch ms. */
  answer: optional(object({ ...owner, joinTicket: word, joinTicketExpiresAt: optional(id) }), {}),
})

export const getPublicSession = defineCall('GET /speech_share/public/session/{code}', {
  answer: v.nullish(publicSession, null),
})

export const finalizeTask = defineCall('POST /speech_share/host/tasks/{id}/finalize', {
  body: noFields,
  answer: anything,
})

export const getHostSummaryLanguages = defineCall('GET /speech_share/records/host/{id}/summary-languages', {
  answer: optional(list(anything), []),
})

export const generateHostSummaries = defineCall('POST /speech_share/records/host/{id}/summary-batch', {
  body: noFields,
  answer: anything,
})

/** Business codes. */
export const ShareErrorCode = { NOT_FOUND: 100, INVALID: 2002, JOIN_REFUSED: 2004 } as const

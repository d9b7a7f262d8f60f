/** Translated calls: the host's session, and what a guest without an account may ask. */
import * as v from 'valibot'
import { anything, defineCall, nullish, object, optional } from './contract'

export const CallLinkBusinessCode = {
  NOT_FOUND: 2101,
  ENDED: 2102,
  SEAT_TAKEN: 2103,
  ACTIVE_EXISTS: 2104,
  GUEST_NOT_READY: 2105,
  DISABLED: 4002,
} as const

export const CALLROOM_PREFIX = 'c-'

/** Names a call to whatever routes the service's requests and sockets. */
export const toCallroomId = (callCode: string): string => CALLROOM_PREFIX + callCode

const status = v.picklist(['waiting', 'active', 'ended'])
const epoch = v.pipe(v.number(), v.integer())

const session = object({
  callCode: v.string(),
  status: optional(status, 'waiting'),
  hostLang: v.string(),
  guestLang: v.string(),
  guestName: optional(v.string(), ''),
  /** A guest has taken the seat, whether or not they are there now. */
  guestJoined: optional(v.boolean(), false),
  guestOnline: optional(v.boolean(), false),
  taskId: optional(v.number()),
  connectedDurationMs: optional(v.number()),
  /** Of the invitation. */
  expiresAt: optional(v.number()),
  endReason: optional(v.string()),
  billingMultiplier: optional(v.number()),
})
export type CallLinkSession = v.InferOutput<typeof session>

const publicInfo = object({
  hostName: optional(v.string(), ''),
  hostLang: v.string(),
  guestLang: v.string(),
  status: optional(status, 'waiting'),
  /** Raised by one with every join. */
  guestEpoch: optional(epoch, 0),
  seatTaken: optional(v.boolean(), false),
  instantCloneAvailable: optional(v.boolean(), false),
})
export type CallLinkPublicInfo = v.InferOutput<typeof publicInfo>

const joinResult = object({
  guestEpoch: v.number(),
  /** Proves the seat from now on. */
  guestSecret: optional(v.string()),
  status: optional(status, 'waiting'),
  /** Opens the guest's socket. */
  ticket: v.string(),
  connectedDurationMs: optional(v.number()),
})
export type CallLinkJoinResult = v.InferOutput<typeof joinResult>

const inRoom = object({ callroom: v.string() })
const seatProof = object({ guestEpoch: epoch, guestSecret: nullish(v.string()) })

export const createCallSession = defineCall('POST /call_link/session', {
  body: object({ hostLang: v.string(), guestLang: v.string() }),
  answer: session,
})

/** No data means no call. A malformed session fails instead: it says nothing about whether there is one. */
export const getCurrentCallSession = defineCall('GET /call_link/session/current', {
  query: object({ callCode: optional(v.string()) }),
  answer: v.nullish(session),
})

export const endCurrentCallSession = defineCall('DELETE /call_link/session/current', {
  query: object({ callCode: optional(v.string()), callroom: optional(v.string()) }),
  answer: anything,
})

/** Read by the parser of the voice catalogues. */
export const getCallTtsCatalog = defineCall('GET /call_link/tts-catalog', {
  query: object({ locale: v.string() }),
  answer: anything,
})

export const resolveCall = defineCall('GET /call_link/public/{callCode}/resolve', { answer: publicInfo })

/** With a secret the guest returns to their seat; without one they give a name and a voice. */
export const joinCall = defineCall('POST /call_link/public/{callCode}/join', {
  body: object({
    expectedGuestEpoch: epoch,
    guestSecret: optional(v.string()),
    guestName: optional(v.string()),
    voiceProvider: optional(v.string()),
    voiceId: optional(v.string()),
  }),
  answer: joinResult,
})

export const declineCall = defineCall('POST /call_link/public/{callCode}/decline', {
  query: inRoom,
  body: seatProof,
  answer: anything,
})

export const endCallAsGuest = defineCall('POST /call_link/public/{callCode}/end', {
  query: inRoom,
  body: seatProof,
  answer: anything,
})

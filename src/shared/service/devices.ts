/** The signed-in devices of an account, seen from one of them or from a sign-in held at the device limit. */
import * as v from 'valibot'
import { defineCall, list, nullish, object, optional } from './contract'
import { loginAnswer } from './signIn'

const deviceSession = object({
  sessionId: v.string(),
  deviceName: nullish(v.string()),
  osName: nullish(v.string()),
  osVersion: nullish(v.string()),
  clientName: nullish(v.string()),
  clientVersion: nullish(v.string()),
  location: nullish(object({ region: nullish(v.string()), country: nullish(v.string()) })),
  lastActiveAt: optional(v.nullable(v.number()), null),
  isCurrent: optional(v.boolean(), false),
  canRevoke: optional(v.boolean(), false),
  /** `LEGACY` marks a session whose credentials several devices share. */
  source: nullish(v.string()),
})
export type DeviceSession = v.InferOutput<typeof deviceSession>

const page = object({
  sessions: list(deviceSession),
  currentSessionId: optional(v.string()),
  nextCursor: nullish(v.string()),
  activeCount: v.number(),
  maxDevices: v.number(),
  maxDevicesLimit: optional(v.number()),
})
export type DeviceSessionPage = v.InferOutput<typeof page>

/** What a change answers: those numbers that the service cares to tell. */
const counts = optional(
  object({
    activeCount: optional(v.number()),
    maxDevices: optional(v.number()),
    maxDevicesLimit: optional(v.number()),
  }),
  {},
)

const listing = { query: object({ cursor: optional(v.string()) }), answer: page }

export const listSessions = defineCall('GET /user/sessions', listing)
export const revokeSession = defineCall('DELETE /user/sessions/{id}', { answer: counts })
export const revokeOtherSessions = defineCall('POST /user/sessions/revoke-others', { answer: counts })
export const updateDeviceLimit = defineCall('PATCH /user/session-settings', {
  body: object({ maxDevices: v.number() }),
  answer: counts,
})

export const listSessionsOfHeldLogin = defineCall('GET /user/login-management/sessions', listing)
export const revokeSessionForHeldLogin = defineCall('DELETE /user/login-management/sessions/{id}', {
  answer: counts,
})
export const completeHeldLogin = defineCall('POST /user/login-management/complete', { answer: loginAnswer })

/** What the service decides about the client itself: switches, updates, notices and the first run. */
import * as v from 'valibot'
import { anything, defineCall, id, list, nullish, object, optional } from './contract'

const featureFlags = object({
  speakerDiarizationAvailable: optional(v.boolean()),
  windowsVirtualMicAvailable: optional(v.boolean()),
})
export type ClientFeatureFlags = v.InferOutput<typeof featureFlags>

export const getFeatureFlags = defineCall('GET /client_feature_flags', {
  /** A changing `_` asks past every cache. */
  query: object({ _: optional(v.number()) }),
  answer: optional(featureFlags, {}),
})

const offeredUpdate = object({
  platform: v.pipe(v.string(), v.nonEmpty()),
  versionCode: v.number(),
  versionName: optional(v.string()),
  publishTime: nullish(v.union([v.string(), v.number()])),
  isForceUpdate: optional(v.boolean()),
  downloadUrl: nullish(v.string()),
  desktopUpdateDelivery: nullish(v.picklist(['silent_download', 'manual'])),
  distributionChannel: nullish(v.string()),
  updateContent: nullish(v.string()),
  updateDetail: nullish(v.string()),
  updateImageUrl: nullish(v.string()),
})
export type OfferedUpdate = v.InferOutput<typeof offeredUpdate>

export const checkUpdate = defineCall('POST /appVersion/checkUpdate', {
  body: object({
    platform: v.string(),
    distributionChannel: optional(v.string()),
    /** The phone's system, when a web bundle is asked for. */
    appPlatform: optional(v.string()),
    versionCode: v.number(),
  }),
  /** Null when no update is due. */
  answer: optional(v.nullable(offeredUpdate), null),
})

const notice = object({ id })
export type ServiceNotice = v.InferOutput<typeof notice>

export const getActiveNotices = defineCall('GET /notification/active', {
  query: object({ excludeIds: optional(v.string()) }),
  answer: optional(list(notice), []),
})

export const getRolloutStatus = defineCall('GET /onboarding/rollout/status', {
  answer: object({ featureEnabled: optional(v.boolean(), false) }),
})

export const assignRollout = defineCall('POST /onboarding/rollout/assign', {
  body: object({
    deviceInstanceId: v.string(),
    layout: optional(v.string()),
    clientVersion: optional(v.string()),
  }),
  answer: object({
    featureEnabled: optional(v.boolean(), false),
    showOnboarding: optional(v.boolean(), false),
    enrolled: optional(v.boolean(), false),
    credential: optional(v.string()),
    assignmentId: optional(v.string()),
    group: optional(v.picklist(['control', 'treatment'])),
    layout: optional(v.string()),
    experimentVersion: optional(v.number()),
    expiresAt: optional(v.number()),
    nodeProfile: optional(v.string()),
    clientVersion: optional(v.string()),
  }),
})

export const sendRolloutEvent = defineCall('POST /onboarding/rollout/event', {
  body: object({ event: v.string() }),
  answer: anything,
})
export const bindRollout = defineCall('POST /onboarding/rollout/bind', { answer: anything })

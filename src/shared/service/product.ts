/** What the service decides about the client itself: switches, updates, notices and the first run. */
import * as v from 'valibot'
import { anything, defineCall, id, list, nullish, object, optional } from './contract'

/**
 * Neither flag has a default, so a flag that was not sent stays undefined, which is distinct from
 * false.
 */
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

/**
 * Only `platform` and `versionCode` are required, and an empty `platform` fails. `publishTime`
 * keeps whichever form it came in, text or number, so a reader must handle both.
 */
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

/**
 * Null is allowed inside and is also the default outside, so a null answer and an absent one both
 * reach the caller as null.
 */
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

/**
 * Defaults cover the fields whose absence has a plain reading: without `dismissible` the notice
 * cannot be dismissed, and without `priority` it ranks as 0. `repeatIntervalHours` has no default
 * because its absence carries a meaning of its own, which a filled-in number would hide.
 */
const notice = object({
  id,
  title: optional(v.string(), ''),
  /** Plain text. */
  content: optional(v.string(), ''),
  actionUrl: optional(v.string(), ''),
  actionText: optional(v.string(), ''),
  dismissible: optional(v.boolean(), false),
  /** Once dismissed, it never comes back. */
  displayOnce: optional(v.boolean(), false),
  /** Once dismissed, it comes back after this time; without one, with the next load. */
  repeatIntervalHours: optional(v.number()),
  priority: optional(v.number(), 0),
  createTime: optional(v.number(), 0),
})
/**
 * The shape before parsing, where fields with a default may be left out; `AppNotification` is the
 * shape after it, with those defaults filled in.
 */
export type ServiceNotice = v.InferInput<typeof notice>
export type AppNotification = v.InferOutput<typeof notice>

/**
 * `excludeIds` is a single string, so the ids 3 and 7 go out as "3,7". The list has no default
 * here, unlike the empty one that other list calls fall back to.
 */
export const getActiveNotices = defineCall('GET /notification/active', {
  query: object({
    platform: optional(v.string()),
    versionCode: optional(v.number()),
    /** Joined by commas. */
    excludeIds: optional(v.string()),
  }),
  answer: list(notice),
})

export const getRolloutStatus = defineCall('GET /onboarding/rollout/status', {
  answer: object({ featureEnabled: optional(v.boolean(), false) }),
})

/**
 * The three switches fall back to false, so an answer of `{}` means not enabled, not enrolled and
 * no onboarding to show. The other fields stay undefined when absent, and `group` takes no value
 * beyond the two listed.
 */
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

/**
 * `event` is free text as far as this schema goes, so a misspelt name is not caught here.
 */
export const sendRolloutEvent = defineCall('POST /onboarding/rollout/event', {
  body: object({ event: v.string() }),
  answer: anything,
})
export const bindRollout = defineCall('POST /onboarding/rollout/bind', { answer: anything })

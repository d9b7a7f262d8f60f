import * as v from 'valibot'
import type { OfferedUpdate, ServiceNotice } from '../../src/shared/service/product'

const listOf = <Entry>() => v.custom<Entry[]>(Array.isArray, 'Expected a list')

/**
 * How the service treats its users until a reset: read and changed through `/_local/settings`, or as
 * `service.world.settings` in the same process.
 */
const settings = v.strictObject({
  /** Devices on which an account may be signed in. The next one is held until another has left. */
  maxDevices: v.number(),
  /** Organisations that every user belongs to: 0 to 3. In the first they are an administrator. */
  organisations: v.number(),
  /** Invitations that wait for every user, to organisations that they don't belong to yet. */
  invitations: v.number(),
  /** Creating an organisation takes a passed challenge. */
  captcha: v.boolean(),
  /** Where new users heard of the service; null lets the client ask them. */
  registrationSource: v.nullable(v.string()),
  creditSeconds: v.number(),
  flags: v.strictObject({
    speakerDiarizationAvailable: v.boolean(),
    windowsVirtualMicAvailable: v.boolean(),
  }),
  /** What a new installation gets to see: nothing, or a place in one of the experiment's groups. */
  onboarding: v.picklist(['off', 'control', 'treatment']),
  /** A trial is given, or refused for the region or for the device. */
  trial: v.picklist(['on', 'disabled', 'deviceLimit']),
  /** How much may be spoken in a trial, and how long its session is known. */
  trialMs: v.number(),
  trialLifetimeMs: v.number(),
  /** Updates on offer. A client gets the one of its platform when its version is lower. */
  updates: listOf<OfferedUpdate>(),
  /** Notices for the home screen's banner; with `platforms` (`WEB`, `MAC`, …) only for those. */
  notices: listOf<ServiceNotice & { platforms?: string[] }>(),
  /** Model codes that are out of order, and the models that serve in their place. */
  replacedModels: v.record(v.string(), v.string()),
  /** Presentations are resolved in two steps, as when their owner lives in another region. */
  ownerResolve: v.boolean(),
  /** Every sentence also comes as one combined `transcript`. */
  transcripts: v.boolean(),
  /** Texts are really spoken, or answered with short tones that a test can tell apart. */
  speech: v.picklist(['voice', 'tones']),
  /** In a call the other side's speech comes in pieces or as whole clips; or no call can be made. */
  calls: v.picklist(['streamed', 'clips', 'off']),
  /** How long after its end a record gets its title. */
  titleDelayMs: v.number(),
  /** How long a presentation may stay paused, its record takes after the end, and a viewer's ticket lasts. */
  shareSuspendMs: v.number(),
  shareFinalizingMs: v.number(),
  shareTicketMs: v.number(),
})
export type Settings = v.InferOutput<typeof settings>

/** Only known ones: a misspelt name would change nothing, and nobody would notice. */
export const settingsChange = v.partial(settings)

export const MONTHLY_CREDIT_SECONDS = 36_000

export const defaultSettings = (): Settings => ({
  maxDevices: 20,
  organisations: 0,
  invitations: 0,
  captcha: false,
  registrationSource: 'friend',
  creditSeconds: MONTHLY_CREDIT_SECONDS,
  flags: { speakerDiarizationAvailable: true, windowsVirtualMicAvailable: false },
  onboarding: 'off',
  trial: 'on',
  trialMs: 180_000,
  trialLifetimeMs: 3_600_000,
  updates: [],
  notices: [],
  replacedModels: {},
  ownerResolve: false,
  transcripts: false,
  speech: 'voice',
  calls: 'streamed',
  titleDelayMs: 2000,
  shareSuspendMs: 1_800_000,
  shareFinalizingMs: 1500,
  shareTicketMs: 60_000,
})

/** For a person who tries the product: a new profile begins with the onboarding. */
export const FIRST_RUN_SETTINGS: Partial<Settings> = { onboarding: 'treatment' }

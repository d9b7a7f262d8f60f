import type { OfferedUpdate, ServiceNotice } from '../../src/shared/service/product'

/**
 * How the service treats its users until a reset: read and changed through `/_local/settings`, or as
 * `service.world.settings` in the same process.
 */
export interface Settings {
  /** Devices on which an account may be signed in. The next one is held until another has left. */
  maxDevices: number
  /** Organisations that every user belongs to: 0 to 3. */
  organisations: number
  /** Invitations that wait for every user, to organisations that they don't belong to yet. */
  invitations: number
  /** Where new users heard of the service; null lets the client ask them. */
  registrationSource: string | null
  creditSeconds: number
  flags: { speakerDiarizationAvailable: boolean; windowsVirtualMicAvailable: boolean }
  /** What a new installation gets to see: nothing, or a place in one of the experiment's groups. */
  onboarding: 'off' | 'control' | 'treatment'
  /** Updates on offer. A client gets the one of its platform when its version is lower. */
  updates: OfferedUpdate[]
  /** Notices for the home screen's banner; with `platforms` (`WEB`, `MAC`, …) only for those. */
  notices: (ServiceNotice & { platforms?: string[] })[]
  /** Model codes that are out of order, and the models that serve in their place. */
  replacedModels: Record<string, string>
  /** Presentations are resolved in two steps, as when their owner lives in another region. */
  ownerResolve: boolean
  /** Every sentence also comes as one combined `transcript`. */
  transcripts: boolean
  /** Texts are really spoken, or answered with short tones that a test can tell apart. */
  speech: 'voice' | 'tones'
  /** How long after its end a record gets its title. */
  titleDelayMs: number
}

export const MONTHLY_CREDIT_SECONDS = 36_000

export const defaultSettings = (): Settings => ({
  maxDevices: 20,
  organisations: 0,
  invitations: 0,
  registrationSource: 'friend',
  creditSeconds: MONTHLY_CREDIT_SECONDS,
  flags: { speakerDiarizationAvailable: true, windowsVirtualMicAvailable: false },
  onboarding: 'off',
  updates: [],
  notices: [],
  replacedModels: {},
  ownerResolve: false,
  transcripts: false,
  speech: 'voice',
  titleDelayMs: 2000,
})

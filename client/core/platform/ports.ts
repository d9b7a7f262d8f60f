import { definePort } from '../port'

/** What the version store has learnt about the running shell; empty until it has started. */
export interface RunningVersion {
  platform: string | null
  appPlatform: string | null
  appVersionCode: number | null
  appVersionName: string | null
  distributionChannel: string
  nativeCapabilities: Record<string, boolean>
}

export interface VersionPort {
  /** Read at every question, so that a store can be handed over as it is. */
  running(): RunningVersion
}

export const versionPort = definePort<VersionPort>({
  running: () => ({
    platform: null,
    appPlatform: null,
    appVersionCode: null,
    appVersionName: null,
    distributionChannel: 'official',
    nativeCapabilities: {},
  }),
})

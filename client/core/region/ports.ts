import { definePort } from '../port'

export interface RegionSwitchPort {
  /** Signs the user out of the region that is left; a failure stops the switch. */
  signOut(reason: 'region_switch'): Promise<void>
  /** Lets the HTTP client start again for the new region. */
  reinitializeClient(): void
  /** The open page takes its region from its address alone, so it stays when another window switches. */
  isPageOfAnyRegion(): boolean
}

export const regionSwitchPort = definePort<RegionSwitchPort>({
  signOut: () => Promise.reject(new Error('region_switch_not_connected')),
  reinitializeClient: () => undefined,
  isPageOfAnyRegion: () => false,
})

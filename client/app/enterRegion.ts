import { lostWithSignIn } from '@/core/meeting'
import { type Region, switchRegion } from '@/core/region'
import { useUiStore } from '@/core/ui'

/**
 * A page of the other region takes the whole client there, and signs out in every window. So whoever would lose
 * something by that is asked first. Answers whether the client is on its way.
 */
export async function enterRegion(region: Region, path: string): Promise<boolean> {
  if (await lostWithSignIn()) {
    Object.assign(useUiStore(), { showSwitchRegionConfirm: true, switchRegionPath: path })
    return false
  }
  void switchRegion(region, { replacePath: path })
  return true
}

/** Moving to the other region on the way to the sign-in: the page is replaced, and the new one opens the sign-in. */
import {
  readLocalText,
  readTabText,
  removeLocalText,
  removeTabText,
  writeLocalMark,
  writeTabMark,
} from '@/core/platform'
import { getCurrentRegion, type Region, switchRegion } from '@/core/region'
import { REGION_ANSWERED_KEY } from '@/features/signin'
import { ONBOARDING_KEY } from '../storageKeys'

const PENDING_REGION_KEY = 'onboarding_pending_login_region'

type Entry = readonly [key: string, value: string | null]

function write(entries: readonly Entry[]): void {
  for (const [key, value] of entries) {
    if (value === null) removeLocalText(key)
    else writeLocalMark(key, value)
  }
}

/** False when the switch failed; everything is then as it was. */
export async function switchRegionForOnboardingLogin(region: Region): Promise<boolean> {
  const finished: Entry[] = [
    [ONBOARDING_KEY.COMPLETE, 'true'],
    [ONBOARDING_KEY.DESTINATION, 'login'],
    [REGION_ANSWERED_KEY, '1'],
    [ONBOARDING_KEY.DESKTOP_DRAFT, null],
    [ONBOARDING_KEY.MOBILE_DRAFT, null],
  ]
  const before = finished.map(([key]): Entry => [key, readLocalText(key)])
  write(finished)
  if (region !== getCurrentRegion()) writeTabMark(PENDING_REGION_KEY, region)
  if (await switchRegion(region, { preserveLocale: true })) return true
  removeTabText(PENDING_REGION_KEY)
  write(before)
  return false
}

/** True once, on the page that such a switch led to. */
export function consumePendingLoginRegion(): boolean {
  const region = readTabText(PENDING_REGION_KEY)
  removeTabText(PENDING_REGION_KEY)
  return region === getCurrentRegion() && readLocalText(ONBOARDING_KEY.DESTINATION) === 'login'
}

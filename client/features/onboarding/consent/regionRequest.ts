/** The open question of the upload gate: consent first, then the region. `OnboardingTrialConsentFlow` draws it. */
import { readonly, ref } from 'vue'
import { getAppPlatform } from '@/core/platform'
import { getCurrentRegion, type Region } from '@/core/region'
import { waitDialogMotion } from '@/kit'
import { OnboardingTrialError } from '../service/errors'
import { hasAiDataConsent, hasChosenOnboardingRegion } from './consent'

interface RegionRequest {
  asksRegion: boolean
  resolve(region: Region): void
  reject(error: Error): void
}

const shown = ref<'consent' | 'region' | null>(null)
let pending: RegionRequest | null = null

export const shownQuestion = readonly(shown)

/** The app from Google Play uploads to the region that it is in. */
export const isRegionLocked = (): boolean => getAppPlatform() === 'google'

function take(): RegionRequest | null {
  const request = pending
  pending = null
  shown.value = null
  return request
}

export const answerRegion = (region: Region): void => take()?.resolve(region)
export const cancelRegionRequest = (): void => take()?.reject(new OnboardingTrialError('consent_cancelled'))

function askForRegion({ asksRegion }: RegionRequest): void {
  if (asksRegion && !hasChosenOnboardingRegion()) shown.value = 'region'
  else answerRegion(getCurrentRegion())
}

/** The consent is stored by the gate, once that has completed. */
export async function answerConsent(): Promise<void> {
  const request = pending
  shown.value = null
  await waitDialogMotion()
  if (request && request === pending) askForRegion(request)
}

/** The region to upload to; fails when the user closes a dialog. */
export function requestOnboardingRegion(selectRegion = true): Promise<Region> {
  return new Promise((resolve, reject) => {
    pending = { asksRegion: selectRegion && !isRegionLocked(), resolve, reject }
    if (hasAiDataConsent()) askForRegion(pending)
    else shown.value = 'consent'
  })
}

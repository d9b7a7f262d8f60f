import { ref } from 'vue'
import { useOnboardingLightMessage } from '@/core/account'
import { type Region, switchRegion } from '@/core/region'
import { readWantedPage, regionBoundTo, wantPage } from '@/core/wantedPage'
import { t } from '@/locales'

const openedPage = (): string => location.pathname + location.search

/** The only region in which there is what the person came for, if there is but one. */
export const regionOfOpened = (): Region | null =>
  regionBoundTo(openedPage()) ?? regionBoundTo(readWantedPage()?.path ?? '')

/** Signs out and loads the page anew in the other region. */
export function useRegionSwitch() {
  const message = useOnboardingLightMessage()
  const isSwitching = ref(false)

  /** False after a failure, as without a network; the user has been told then. */
  async function switchTo(region: Region, replacePath?: string): Promise<boolean> {
    isSwitching.value = true
    // After the sign-in they are asked whether to go back for it.
    if (!replacePath && regionBoundTo(openedPage())) wantPage({ path: openedPage(), left: null })
    const hasSwitched = await switchRegion(region, { replacePath })
    isSwitching.value = false
    if (!hasSwitched) message.error(t('onboarding.complete.regionSwitchFailed'))
    return hasSwitched
  }

  return { isSwitching, switchTo }
}

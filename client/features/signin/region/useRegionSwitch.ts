import { ref } from 'vue'
import { useOnboardingLightMessage } from '@/core/account'
import { type Region, switchRegion } from '@/core/region'
import { t } from '@/locales'

/** Signs out and loads the page anew in the other region. */
export function useRegionSwitch() {
  const message = useOnboardingLightMessage()
  const isSwitching = ref(false)

  /** False after a failure, as without a network; the user has been told then. */
  async function switchTo(region: Region, replacePath?: string): Promise<boolean> {
    isSwitching.value = true
    const hasSwitched = await switchRegion(region, { replacePath })
    isSwitching.value = false
    if (!hasSwitched) message.error(t('onboarding.complete.regionSwitchFailed'))
    return hasSwitched
  }

  return { isSwitching, switchTo }
}

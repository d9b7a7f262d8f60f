/*
 * Ends a flow and hands over to what comes next. The desktop path marks the onboarding complete,
 * closes the flow and may ask for the import at once. The mobile path first compares the chosen
 * region with the current one: a different region leads to a switch, any other result is stored
 * before the flow closes and the import or the sign-in opens.
 */
import { ref } from 'vue'
import { createOnboardingLightMessage, useAuthStore } from '@/core/account'
import { recordExperiment } from '@/core/flags'
import { writeLocalMark } from '@/core/platform'
import { getCurrentRegion, type Region } from '@/core/region'
import { waitDialogMotion } from '@/kit'
import { t } from '@/locales'
import { rememberRegionChoice } from '../consent/consent'
import { switchRegionForOnboardingLogin } from '../consent/regionSwitch'
import { queueOnboardingPostLogin, savePendingOnboardingKnowledge } from '../handoff/pendingKnowledge'
import { ONBOARDING_KEY } from '../storageKeys'
import { useOnboardingStore } from './store'
import type { MobileOnboardingResult } from './types'

/** What follows the last page of a flow: the main screen, and over it the sign-in or the import. */
export function useFinishOnboarding() {
  const auth = useAuthStore()
  const onboarding = useOnboardingStore()
  const isSwitchingRegion = ref(false)

  function close(): void {
    writeLocalMark(ONBOARDING_KEY.COMPLETE, 'true')
    onboarding.close()
  }

  function finishDesktop(startPostLogin = false): void {
    recordExperiment('onboarding_finished')
    close()
    // Has to follow close(), because the store drops the request while a flow is still shown.
    if (startPostLogin) onboarding.startPostLogin()
  }

  async function moveTo(region: Region, { knowledge, entry }: MobileOnboardingResult): Promise<void> {
    isSwitchingRegion.value = true
    // Saved before the switch, since a successful one replaces the page and nothing after it can
    // be relied on to run. The complete mark isn't written on this path.
    savePendingOnboardingKnowledge(knowledge, entry)
    // After a successful switch the page is being replaced, and the flow stays as busy as it is.
    if (await switchRegionForOnboardingLogin(region)) return
    isSwitchingRegion.value = false
    createOnboardingLightMessage(true).error(t('onboarding.complete.regionSwitchFailed'))
  }

  async function finishMobile(result: MobileOnboardingResult): Promise<void> {
    const { action, knowledge, serverRegion, entry, deferImport } = result
    // A second finish during the switch is ignored. A failed switch lifts this again, and the flow
    // is still open for another try.
    if (isSwitchingRegion.value) return
    if (serverRegion && serverRegion !== getCurrentRegion()) return moveTo(serverRegion, result)
    if (serverRegion) rememberRegionChoice()
    writeLocalMark(ONBOARDING_KEY.DESTINATION, action)
    const keep = deferImport ? queueOnboardingPostLogin : savePendingOnboardingKnowledge
    keep(knowledge, entry, auth.userId)
    close()
    await waitDialogMotion()
    if (auth.isAuthenticated && !deferImport) onboarding.startPostLogin()
    else if (action === 'login') await onboarding.openLogin(true)
  }

  return { isSwitchingRegion, finishDesktop, finishMobile }
}

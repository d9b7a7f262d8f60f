/** Puts the phone flow together. */
import { reactive } from 'vue'
import { useAuthStore, useOnboardingLightMessage } from '@/core/account'
import { t } from '@/locales'
import { microphoneTroubleKey } from '../../desktop/devices/permissions'
import { getPairInUse, saveOnboardingLanguagePreference } from '../../handoff/languagePreference'
import { useChoices } from './choices'
import { useMobileDraft } from './draft'
import { type FlowEvents, useEnding } from './ending'
import { useNavigation } from './navigation'
import { usePrivacyGate } from './privacyGate'
import { useMobileTrial } from './trial'
import { useOnboardingMicrophonePermission } from './useOnboardingMicrophonePermission'

/**
 * Must be called in a component's set-up or another effect scope, since its parts register their
 * clean-up there. All parts work on the same refs from the choices, so a step or language changed
 * by one is seen by the others at once.
 */
export function useMobileFlow(isReplay: boolean, events: FlowEvents) {
  const auth = useAuthStore()
  const message = useOnboardingLightMessage(true)
  const choices = useChoices()
  const { step, source, target } = choices
  // The reactive wrapper unwraps the two refs, so assigning to its properties writes their values.
  // It comes before the trial and the draft are set up, so that both start from the pair in use.
  if (isReplay) Object.assign(reactive({ source, target }), getPairInUse())
  const trial = useMobileTrial(choices, isReplay)
  const privacy = usePrivacyGate()
  const microphone = useOnboardingMicrophonePermission(
    () => step.value === 'microphone',
    (kind, error) => message.warning(t(microphoneTroubleKey(error) ?? `onboarding.microphone.${kind}`)),
  )
  // The draft is set up while this argument is built, and what it returns is the function by which
  // the ending removes it.
  const ending = useEnding(choices, {
    endTrial: trial.client.finishExperiment,
    removeDraft: useMobileDraft(choices, trial, () => !isReplay),
    events,
  })
  // Comes last because it drives the parts above: the ending, the gate, the microphone and the
  // trial.
  const navigation = useNavigation(choices, {
    ending,
    passesPrivacyGate: privacy.passes,
    isMicrophoneReady: () => microphone.microphoneReady.value,
    pauseTrial: trial.client.pause,
    warnOfContentLimit: () => message.warning(t('onboarding.runtime.contentLimit')),
  })
  saveOnboardingLanguagePreference({
    step,
    source,
    target,
    isPreview: () => false,
    isReplay,
    chineseScript: choices.chineseScriptOverride,
  })

  async function signInFromIntro(): Promise<void> {
    // Somebody already signed in never reaches the gate, so no dialog opens for them. The
    // registration stays closed if the consent is refused.
    if (!auth.isAuthenticated && (await privacy.passes())) ending.registrationOpen.value = true
  }

  return { choices, trial, microphone, privacy, ending, navigation, signInFromIntro }
}

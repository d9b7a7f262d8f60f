/** The trial of the phone flow: a spoken prompt, then the microphone, both only while their step is shown. */
import { computed, type Ref, watch } from 'vue'
import { isIosApp, isIosBrowser } from '@/core/platform'
import { playGuideNarration } from '../../playback/playGuideNarration'
import { useReadAloudSample } from '../../playback/useReadAloudSample'
import { useOnboardingLanguageChange } from '../../trial/useOnboardingLanguageChange'
import { useOnboardingTrial } from '../../trial/useOnboardingTrial'
import { useTrialAutoStart } from '../../trial/useTrialAutoStart'
import type { Choices } from './choices'

export type MobileTrial = ReturnType<typeof useMobileTrial>

export function useMobileTrial(choices: Choices, replay: boolean) {
  const { step, source, target, generation } = choices
  const active = (): boolean => step.value === 'translation'

  const client = useOnboardingTrial({
    active,
    source: () => source.value,
    target: () => target.value,
    knowledge: choices.knowledge,
    replay,
    allowSystemAudio: false,
  })
  const autoStart = useTrialAutoStart({ active, start: client.start })
  const prompt = useReadAloudSample({
    active,
    language: () => source.value,
    player: isIosApp() || isIosBrowser() ? playGuideNarration : undefined,
  })
  watch(prompt.ready, (isReady) => isReady && autoStart.startTrial())

  /** Another language empties the keywords and the context, but by now the person has reviewed them. */
  const keepingKnowledge = (language: Ref<string>) =>
    computed({
      get: () => language.value,
      set(code) {
        const { keywords, context } = choices.knowledge()
        const result = generation.result.value
        language.value = code
        generation.keywords.value = keywords
        generation.context.value = context
        // It tells the generated keywords from the person's own, should they choose another field later. Its sentence
        // is one of the former language.
        generation.result.value = result && { ...result, trialText: { value: '', source: 'empty' } }
      },
    })
  const pair = useOnboardingLanguageChange({
    source: keepingKnowledge(source),
    target: keepingKnowledge(target),
    active,
    state: () => client.state.value,
    pause: client.pause,
    cancelAutoStart: autoStart.cancelAutoStart,
  })

  return { client, autoStart, prompt, pair }
}

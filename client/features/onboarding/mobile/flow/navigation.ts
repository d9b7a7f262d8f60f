/** What Next, Back and Skip do on each step. */
import { computed, ref } from 'vue'
import { recordExperiment } from '@/core/flags'
import { ensureOnboardingUploadConsent, isConsentCancelled } from '../../consent/uploadGate'
import { distinctTarget } from '../../content/languages'
import { BACKGROUND_MAX_LENGTH } from '../../knowledge/keywords'
import type { Choices } from './choices'
import type { Ending } from './ending'
import { type MobileStep, stepBefore } from './steps'

interface Surroundings {
  ending: Ending
  passesPrivacyGate(): Promise<boolean>
  isMicrophoneReady(): boolean
  pauseTrial(): Promise<void>
  warnOfContentLimit(): void
}

export function useNavigation(choices: Choices, around: Surroundings) {
  const { step, source, target, field, typedContext, generation } = choices
  const { ending } = around
  const advancing = ref(false)
  const microphoneAdvancing = computed(() => advancing.value && step.value === 'microphone')

  // Refusal and failure both become false, which keeps Next where it is; only an unexpected
  // failure is logged.
  async function passesConsent(): Promise<boolean> {
    try {
      await ensureOnboardingUploadConsent(false)
      return true
    } catch (error) {
      if (!isConsentCancelled(error)) console.warn('[MobileOnboarding] the consent was not settled:', error)
      return false
    }
  }

  async function generate(): Promise<void> {
    if (generation.tooLong.value || !field.value) return
    // A generation that was skipped has left nothing that could be shown again.
    const wasSkipped = generation.state.value === 'ready' && !generation.result.value
    step.value = 'generating'
    if (await generation.generate(wasSkipped)) move('generating', 'glossary')
  }

  /** After a wait the person may be somewhere else. */
  function move(from: MobileStep, to: MobileStep): void {
    if (step.value === from) step.value = to
  }

  // The type demands an entry for each step, so a newly added step doesn't compile until its Next
  // is settled here.
  const ADVANCE: Record<MobileStep, () => unknown> = {
    feature: async () => (await around.passesPrivacyGate()) && move('feature', 'microphone'),
    microphone: async () => (await passesConsent()) && move('microphone', 'scenario'),
    scenario: () => move('scenario', 'languages'),
    languages() {
      // The target is a watched input, and changing it resets the generated content, so it is
      // settled before the field step.
      target.value = distinctTarget(source.value, target.value)
      move('languages', 'field')
    },
    field: generate,
    // `generate` moves on by itself once the answer is there.
    generating: () => undefined,
    glossary: () => move('glossary', 'translation'),
    // If pausing fails, the step stays at `translation`.
    translation: () => around.pauseTrial().then(() => move('translation', 'complete')),
    complete: ending.leaveCompletion,
  }

  async function alone(work: () => unknown): Promise<void> {
    // A press during other work is dropped, not queued.
    if (advancing.value || ending.finishing.value) return
    advancing.value = true
    try {
      await work()
    } finally {
      // Also after a failure; otherwise Next would stay dead.
      advancing.value = false
    }
  }
  const next = (): Promise<void> => alone(ADVANCE[step.value])

  const isNextDisabled = computed(() => {
    const blocked: Partial<Record<MobileStep, boolean>> = {
      microphone: advancing.value || !around.isMicrophoneReady(),
      scenario: !choices.scenario.value,
      field: !field.value || typedContext.value.length > BACKGROUND_MAX_LENGTH,
      generating: true,
      glossary: generation.tooLong.value,
    }
    // Steps not listed above are not blocked.
    return blocked[step.value] ?? false
  })

  function back(): void {
    // A running generation doesn't block Back: cancelling it makes `generate` answer false, so
    // nothing moves the person forward afterwards.
    if (microphoneAdvancing.value || ending.finishing.value) return
    generation.cancel()
    step.value = stepBefore(step.value, choices.translationReturnStep.value)
  }

  /** Whoever comes back from the review and skips forward again keeps what they edited there. */
  function skipGeneration(): void {
    // Cancelling stops only a pending request and leaves the edited keywords and context in place.
    if (generation.hasEdits()) generation.cancel()
    else {
      // Must come before `skip`: clearing an answer resets the state to `idle`, and `skip` then
      // sets `ready`. The other way round it would end as `idle`. Skipping from `generating` keeps
      // the answers.
      if (step.value === 'field') field.value = typedContext.value = ''
      generation.skip()
    }
    step.value = 'translation'
  }

  async function skip(): Promise<void> {
    recordExperiment('onboarding_skipped')
    // Ahead of the check below, because the generation being waited for is itself what holds
    // `advancing`.
    if (step.value === 'generating') return skipGeneration()
    if (advancing.value || ending.finishing.value) return
    switch (step.value) {
      case 'feature':
        return move('feature', 'microphone')
      case 'microphone':
        // Whoever declines may still look on: each upload asks for itself.
        return alone(() => passesConsent().then(() => move('microphone', 'scenario')))
      case 'field':
        return skipGeneration()
      case 'glossary':
        return generation.tooLong.value ? around.warnOfContentLimit() : next()
      case 'complete':
        // Goes straight to `finish`, without the completion review or the registration that Next
        // may open.
        return alone(() => ending.finish({ action: 'product', deferImport: true }))
      default:
        // On `scenario` this moves on even with nothing chosen, as only `isNextDisabled` asks for
        // a choice.
        return next()
    }
  }

  /** Next has been pressed, and something other than the person is being waited for. */
  const isWaiting = computed(
    () => ending.finishing.value || (advancing.value && step.value === 'translation'),
  )

  return { isNextDisabled, isWaiting, next, back, skip }
}

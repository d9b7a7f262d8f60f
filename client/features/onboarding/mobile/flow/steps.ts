/** The order of the phone's steps, and where Back leads from each. */
export const MOBILE_ONBOARDING_STEPS = [
  'feature',
  'microphone',
  'scenario',
  'languages',
  'field',
  'generating',
  'glossary',
  'translation',
  'complete',
] as const
export type MobileStep = (typeof MOBILE_ONBOARDING_STEPS)[number]

export type MobileScenario = 'in-person' | 'meetings'
export type TrialReturnStep = 'field' | 'glossary'

/** One dot each. */
export const PROGRESS_STEPS: readonly MobileStep[] = MOBILE_ONBOARDING_STEPS.filter(
  (step) => step !== 'feature' && step !== 'generating',
)

export const progressOf = (step: MobileStep): number =>
  PROGRESS_STEPS.indexOf(step === 'generating' ? 'field' : step)

export function stepBefore(step: MobileStep, trialReturnStep: TrialReturnStep): MobileStep {
  if (step === 'translation') return trialReturnStep
  // The wait for the keywords is never returned to.
  if (step === 'glossary') return 'field'
  return MOBILE_ONBOARDING_STEPS[MOBILE_ONBOARDING_STEPS.indexOf(step) - 1] ?? step
}

/** What Next and Skip do on each step, and when they can't. */
import { computed, reactive } from 'vue'
import { recordExperiment } from '@/core/flags'
import { BACKGROUND_MAX_LENGTH, exceedsKnowledgeLimits } from '../../knowledge/keywords'
import type { GeneratedParts } from './generatedParts'
import type { DesktopStep, DesktopSteps } from './stepMachine'
import type { Ending } from './useEnding'

export function createNavigation(
  steps: DesktopSteps,
  generated: Pick<GeneratedParts, 'trialText'>,
  ending: Ending,
  isPreview: boolean,
) {
  const isWithinLimits = (): boolean => !exceedsKnowledgeLimits(steps.keywords, steps.generatedContext)
  // A step that isn't listed here has no condition, and Next is open on it.
  const conditions: Partial<Record<DesktopStep, () => boolean>> = {
    permissions: () => steps.permissionStage === 'complete',
    scenario: () => steps.scenario !== '',
    field: () => steps.field !== '' && steps.context.length <= BACKGROUND_MAX_LENGTH,
    glossary: isWithinLimits,
  }
  const canGoNext = computed(() => conditions[steps.step]?.() ?? true)
  const hasSkip = computed(() => !(isPreview && steps.step === 'permissions'))
  // Skipping the review would carry its contents along, so the limits hold for Skip as they do for
  // Next.
  const canSkip = computed(() => !ending.finishing && (steps.step !== 'glossary' || isWithinLimits()))

  function next(): void {
    if (!canGoNext.value) return
    if (steps.step !== 'complete') steps.next()
    else if (isPreview) ending.previewDialog = 'region'
    else void ending.signIn()
  }

  /** Whoever comes back from the review and skips forward again keeps what they edited there. */
  function skipToTrial(): void {
    if (!steps.hasEdits()) {
      // The answers are dropped only when their own step is skipped. Skipping the generation keeps
      // them and drops just what was generated.
      if (steps.step === 'field') steps.field = steps.context = ''
      generated.trialText = ''
      steps.dropGenerated()
    }
    steps.go('translation')
  }

  // Steps without an entry fall back to `steps.next`, which doesn't ask `canGoNext`: a scenario
  // can be skipped with none chosen.
  const skips: Partial<Record<DesktopStep, () => void>> = {
    permissions: () => steps.go('microphone'),
    field: skipToTrial,
    generating: skipToTrial,
    complete: () => void ending.finishWithoutSignIn(),
  }

  function skip(): void {
    if (!hasSkip.value || !canSkip.value) return
    recordExperiment('onboarding_skipped')
    // Called without its object, so `steps.next` must not depend on `this`.
    const act = skips[steps.step] ?? steps.next
    act()
  }

  return reactive({ canGoNext, hasSkip, canSkip, next, skip })
}

/*
 * Keeps one step and derives from it which of two dialogs is visible. Each opening starts the walk
 * again: stored consent skips the first question, and a locked or already chosen region skips the
 * second. The result leaves through `complete`, while closing a visible dialog leads to `close`.
 * While the owner is pending, confirming and cancelling do nothing.
 */
import { computed, ref, watch } from 'vue'
import { getCurrentRegion, type Region } from '@/core/region'
import { acceptAiDataConsent, hasAiDataConsent, hasChosenOnboardingRegion } from './consent'

export interface RegistrationStepsOptions {
  isOpen(): boolean
  /** A preview asks everything and stores nothing. */
  isPreview(): boolean
  isRegionLocked(): boolean
  /** The owner is acting on the answer. */
  isPending(): boolean
  close(): void
  complete(region?: Region): void
}

/** The questions on the way to the sign-in: consent, then the region, each only where it is still open. */
export function useOnboardingRegistrationSteps(options: RegistrationStepsOptions) {
  const step = ref<'consent' | 'region' | 'complete'>('consent')

  function cancel(): void {
    if (!options.isPending()) options.close()
  }

  const visibleAt = (own: typeof step.value) =>
    computed({
      get: () => options.isOpen() && step.value === own,
      // A dialog that reports its closing after the step has moved on must not cancel the whole
      // walk, hence the check of the step.
      set: (isVisible) => void (!isVisible && step.value === own && cancel()),
    })
  const consentVisible = visibleAt('consent')
  const regionVisible = visibleAt('region')

  function advance(): void {
    const isLocked = options.isRegionLocked()
    const isChosen = !options.isPreview() && hasChosenOnboardingRegion()
    step.value = isLocked || isChosen ? 'complete' : 'region'
    // A locked region is passed as undefined, which leaves the choice to the owner.
    if (step.value === 'complete') options.complete(isLocked ? undefined : getCurrentRegion())
  }

  function confirmConsent(): void {
    if (options.isPending() || !consentVisible.value) return
    if (!options.isPreview()) acceptAiDataConsent()
    advance()
  }

  function confirmRegion(region: Region): void {
    // The step stays at `region`, so the dialog remains visible until the owner closes it.
    if (!options.isPending() && regionVisible.value) options.complete(region)
  }

  // `immediate` covers an owner that is already open during setup.
  watch(
    options.isOpen,
    (isOpen) => {
      if (!isOpen) return
      if (!options.isPreview() && hasAiDataConsent()) advance()
      else step.value = 'consent'
    },
    { immediate: true },
  )

  return { consentVisible, regionVisible, confirmConsent, confirmRegion, cancel }
}

/** The ways out of the phone flow: into the product, to the sign-in, or closing a replay. */
import { nextTick, onScopeDispose, ref } from 'vue'
import { answerOr } from '@shared/util/time'
import { useAuthStore } from '@/core/account'
import { recordExperiment } from '@/core/flags'
import { isHarnessMode } from '@/core/platform'
import { getCurrentRegion } from '@/core/region'
import { useOnboardingCompletionReview } from '../../completion/useOnboardingCompletionReview'
import type { MobileOnboardingResult } from '../../host/types'
import { LEAVE_WITHIN_MS } from '../../trial/types'
import type { Choices } from './choices'

export interface FlowEvents {
  complete(result: MobileOnboardingResult): void
  close(): void
}
export type Ending = ReturnType<typeof useEnding>

export function useEnding(
  choices: Choices,
  { endTrial, removeDraft, events }: { endTrial(): Promise<void>; removeDraft(): void; events: FlowEvents },
) {
  const { step } = choices
  const auth = useAuthStore()
  const registrationOpen = ref(false)
  /** Ending the trial takes long on a dead service. */
  const finishing = ref(false)
  const closing = ref(false)
  let isUnmounted = false
  onScopeDispose(() => (isUnmounted = true))

  const { requestCompletionReview } = useOnboardingCompletionReview({
    isComplete: () => step.value === 'complete' && !registrationOpen.value,
    isPreview: isHarnessMode,
  })

  const leaveTrial = (): Promise<void> => answerOr(LEAVE_WITHIN_MS, endTrial(), undefined)

  function entry(): MobileOnboardingResult['entry'] {
    if (step.value === 'feature') return 'existing-account'
    return auth.isAuthenticated ? 'signed-in' : 'new-account'
  }

  async function finish(how: Omit<MobileOnboardingResult, 'entry' | 'knowledge'>): Promise<void> {
    if (finishing.value) return
    const { userId } = auth
    finishing.value = true
    // An import that follows claims the trial's session, which must be closed by then.
    await (how.deferImport ? leaveTrial() : endTrial()).finally(() => (finishing.value = false))
    if (registrationOpen.value) {
      registrationOpen.value = false
      await nextTick()
    }
    // One person's keywords must not go to whoever has signed in meanwhile.
    if (userId && auth.userId !== userId) return
    recordExperiment('onboarding_finished')
    // The move to another region can fail, and the draft is then still needed.
    if (!how.serverRegion || how.serverRegion === getCurrentRegion()) removeDraft()
    const knowledge = choices.knowledge()
    const isEmpty = knowledge.context === '' && knowledge.keywords.length === 0
    events.complete({ ...how, entry: entry(), knowledge: isEmpty ? null : knowledge })
  }

  async function leaveCompletion(): Promise<void> {
    await requestCompletionReview()
    if (isUnmounted || step.value !== 'complete') return
    if (auth.isAuthenticated) await finish({ action: 'product' })
    else registrationOpen.value = true
  }

  async function closeReplay(): Promise<void> {
    if (closing.value) return
    closing.value = true
    await leaveTrial().finally(() => (closing.value = false))
    events.close()
  }

  return { registrationOpen, finishing, closing, finish, leaveCompletion, closeReplay }
}

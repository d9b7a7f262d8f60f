/** What turning a clone switch asks of the service and tells the user. */
import type { VoiceCloneActionResult } from '@/realtime/task'

export interface Eligibility {
  /** Switches and language allow the cloned voice. */
  isStartEligible: boolean
  /** And the service holds one. */
  isReady: boolean
}

export interface Toggle {
  enabled: boolean
  hasClone: boolean
  before: Eligibility
  after: Eligibility
  /** A task runs and the service can be told. */
  shouldSyncNow: boolean
}

export interface TogglePlan {
  result: VoiceCloneActionResult
  syncAction: 'enable' | 'disable' | null
  shouldBeginWait: boolean
  shouldShowEnabledToast: boolean
}

const becomesReady = ({ enabled, hasClone, before, after }: Toggle): boolean =>
  enabled && hasClone && !before.isReady && after.isReady

function plan(toggle: Toggle, shouldEnable: boolean): TogglePlan {
  const quiet = { syncAction: null, shouldBeginWait: false, shouldShowEnabledToast: false }
  const { enabled, before, after, shouldSyncNow } = toggle
  if (!shouldSyncNow) return { ...quiet, result: 'deferred', shouldShowEnabledToast: becomesReady(toggle) }
  const done = { ...quiet, result: 'action_success' } as const
  if (shouldEnable) return { ...done, syncAction: 'enable', shouldBeginWait: true }
  if (!enabled && before.isStartEligible && !after.isStartEligible) return { ...done, syncAction: 'disable' }
  return done
}

export const planVoiceClonePanelToggle = (toggle: Toggle): TogglePlan => plan(toggle, becomesReady(toggle))

export function planVoiceCloneModeToggle(toggle: Toggle): TogglePlan {
  const { enabled, hasClone, before, after } = toggle
  return plan(toggle, enabled && hasClone && !before.isReady && after.isStartEligible)
}

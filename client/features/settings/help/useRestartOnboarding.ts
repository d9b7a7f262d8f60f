/*
 * Offers a replay of the onboarding and starts it only if the feature is on, the profile modal is
 * open and no task is running.
 */
import { computed } from 'vue'
import { useUiStore } from '@/core/ui'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { useTransRecordStore } from '@/realtime/task'
import { useOnboardingStore } from '@/features/onboarding'

/** The onboarding once more, for as long as the service has it switched on. */
export function useRestartOnboarding() {
  const onboarding = useOnboardingStore()
  const task = useTransRecordStore()
  const ui = useUiStore()
  // Not awaited, so canRestartOnboarding may start out false and turn true once the status is
  // known.
  void onboarding.refreshFeatureStatus()

  async function restartOnboarding(): Promise<void> {
    // The status is asked for again at the click, and the modal may have been closed during that
    // wait; then nothing starts.
    if (!(await onboarding.refreshFeatureStatus()) || !ui.showUserProfileModal) return
    if (task.taskStatus !== 'idle') return void toast.warning(t('settingsHelp.endTaskBeforeOnboarding'))
    onboarding.replay()
  }

  return { canRestartOnboarding: computed(() => onboarding.featureEnabled === true), restartOnboarding }
}

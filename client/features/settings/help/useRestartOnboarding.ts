import { computed } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { getCurrentRegion } from '@/core/region'
import { RouteName } from '@/core/routes'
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
  const route = useRoute()
  const router = useRouter()
  void onboarding.refreshFeatureStatus()

  async function restartOnboarding(): Promise<void> {
    if (!(await onboarding.refreshFeatureStatus()) || !ui.showUserProfileModal) return
    if (task.taskStatus !== 'idle') return void toast.warning(t('settingsHelp.endTaskBeforeOnboarding'))
    onboarding.replay()
    if (route.name !== RouteName.HOME)
      await router.push({ name: RouteName.HOME, params: { region: getCurrentRegion() } })
  }

  return { canRestartOnboarding: computed(() => onboarding.featureEnabled === true), restartOnboarding }
}

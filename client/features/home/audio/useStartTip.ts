/*
 * Two watchers drive one flag of the UI store: new statistics or a changed sign-in may raise or
 * lower it, while a set-up hint for the first task only lowers it. A dismissal is kept in local
 * storage, so it outlasts the page.
 */
import { computed, watch } from 'vue'
import { pendingSetupDestinationHint } from '@/kit'
import { useAuthStore } from '@/core/account'
import { useUiStore } from '@/core/ui'
import { readLocalText, writeLocalMark } from '@/core/platform'
import { useUserTimeCreditStore } from '@/realtime/usage'

const DISMISSED_KEY = 'startGuideDismissed'

/** Points a user who has never translated anything at the start button, until it was understood. */
export function useStartTip(): { dismissStartTip(): void } {
  const auth = useAuthStore()
  const ui = useUiStore()
  const usage = useUserTimeCreditStore()
  /** An organisation's set-up already points at the start button. */
  const isPointedAt = computed(() => pendingSetupDestinationHint.value?.task === 'firstTask')

  const isDue = (): boolean => {
    const { availableTime = 0, totalUsedTime } = usage.creditStatistics
    return availableTime > 0 && totalUsedTime === 0 && readLocalText(DISMISSED_KEY) === null
  }
  watch([() => usage.creditStatistics, () => auth.isAuthenticated], () => {
    // When neither branch applies, the flag stays as it is.
    if (!auth.isAuthenticated || isPointedAt.value) ui.showStartGuidePop = false
    else if (isDue()) ui.showStartGuidePop = true
  })
  // Runs at once as well, because the hint may already be pending when the home screen is set up.
  watch(isPointedAt, (isElsewhere) => isElsewhere && (ui.showStartGuidePop = false), { immediate: true })

  return {
    dismissStartTip() {
      ui.showStartGuidePop = false
      writeLocalMark(DISMISSED_KEY, '1')
    },
  }
}

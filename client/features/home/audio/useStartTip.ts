import { watch } from 'vue'
import { useAuthStore, useUiStore } from '@/core/account'
import { readLocalText, writeLocalMark } from '@/core/platform'
import { useUserTimeCreditStore } from '@/realtime/usage'

const DISMISSED_KEY = 'startGuideDismissed'

/** Points a user who has never translated anything at the start button, until it was understood. */
export function useStartTip(): { dismissStartTip(): void } {
  const auth = useAuthStore()
  const ui = useUiStore()
  const usage = useUserTimeCreditStore()

  watch([() => usage.creditStatistics, () => auth.isAuthenticated], ([statistics, isSignedIn]) => {
    if (!isSignedIn) {
      ui.showStartGuidePop = false
      return
    }
    const isUntouched = (statistics?.availableTime ?? 0) > 0 && statistics?.totalUsedTime === 0
    if (isUntouched && readLocalText(DISMISSED_KEY) === null) ui.showStartGuidePop = true
  })

  return {
    dismissStartTip() {
      ui.showStartGuidePop = false
      writeLocalMark(DISMISSED_KEY, '1')
    },
  }
}

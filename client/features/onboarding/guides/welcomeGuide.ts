/** The welcome guide opens by itself until it has been seen once in this profile, and from the help menu. */
import { ref } from 'vue'
import { isHarnessMode, readLocalText, removeLocalText, writeLocalMark } from '@/core/platform'

const SHOWN_KEY = 'app_first_launch_guide_shown'

const showWelcomeGuide = ref(false)
/** Holds where nothing can be stored. */
let wasSeenHere = false
const checkFirstLaunch = (): boolean => !wasSeenHere && readLocalText(SHOWN_KEY) === null

export function useWelcomeGuide() {
  return {
    showWelcomeGuide,
    checkFirstLaunch,
    initWelcomeGuide(): void {
      if (isHarnessMode()) showWelcomeGuide.value = false
      else if (checkFirstLaunch()) showWelcomeGuide.value = true
    },
    completeWelcomeGuide(): void {
      showWelcomeGuide.value = false
      wasSeenHere = true
      writeLocalMark(SHOWN_KEY, 'true')
    },
    resetFirstLaunch(): void {
      wasSeenHere = false
      removeLocalText(SHOWN_KEY)
    },
  }
}

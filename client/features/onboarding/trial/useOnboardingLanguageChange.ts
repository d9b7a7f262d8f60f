/*
 * Changes the language pair only once the trial's pause is over, and only if the person hasn't
 * left the step since. A change is ignored while another is under way or the trial is starting,
 * and so is one to the same or an invalid pair.
 */
import { type Ref, ref, watch } from 'vue'
import { createLatest } from '@shared/util/latest'
import { isValidOnboardingPair } from '../content/languages'
import type { TrialState } from './types'

export interface LanguageChangeOptions {
  source: Ref<string>
  target: Ref<string>
  /** The trial's step is shown. */
  active: () => boolean
  state: () => TrialState
  pause: () => Promise<void>
  cancelAutoStart: () => void
}

/** Another pair while the trial is on screen: it pauses first, and the user starts it again. */
export function useOnboardingLanguageChange(options: LanguageChangeOptions) {
  const { source, target, active } = options
  const changing = ref(false)
  const visit = createLatest()
  // Ends the visit at the moment of leaving. `active()` alone couldn't tell that the person had
  // left and come back during the pause.
  watch(active, (isActive) => isActive || visit.cancel(), { flush: 'sync' })

  async function change(nextSource: string, nextTarget: string): Promise<void> {
    if (!active() || changing.value || options.state() === 'starting') return
    if (nextSource === source.value && nextTarget === target.value) return
    if (!isValidOnboardingPair(nextSource, nextTarget)) return
    const isSameVisit = visit.hold()
    options.cancelAutoStart()
    changing.value = true
    try {
      await options.pause()
      if (!isSameVisit() || !active()) return
      source.value = nextSource
      target.value = nextTarget
    } finally {
      // Also after a failed pause, or no further change would be possible.
      changing.value = false
    }
  }

  return { changing, change }
}

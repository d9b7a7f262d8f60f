import { ref, watch } from 'vue'

/** Starts the trial by itself at most once a visit of its step, and never after the user has taken control. */
export function useTrialAutoStart({ active, start }: { active: () => boolean; start: () => unknown }) {
  const trialVisited = ref(false)
  let isArmed = false
  watch(active, (isActive) => (isArmed = isActive), { immediate: true, flush: 'sync' })

  function startTrial(): void {
    if (!active() || !isArmed) return
    isArmed = false
    trialVisited.value = true
    void start()
  }

  return { trialVisited, startTrial, cancelAutoStart: (): void => void (isArmed = false) }
}

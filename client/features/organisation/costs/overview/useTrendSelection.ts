import { ref, watch } from 'vue'
import type { UsageTrendPoint } from '@shared/service/organisationCosts'

const KEY_STEPS: Record<string, number> = {
  ArrowLeft: -1,
  ArrowDown: -1,
  ArrowRight: 1,
  ArrowUp: 1,
  Home: -Infinity,
  End: Infinity,
}

/** The selected period of the chart. A mouse only passes over periods; a press or a key makes one stay. */
export function useTrendSelection(
  points: () => readonly UsageTrendPoint[],
  initialPeriod: () => string | null,
) {
  const index = ref(0)
  const showsReadout = ref(false)
  /** The slider reports its own moves; those of the buttons beside it are announced. */
  const isAnnounced = ref(false)
  let anchor: number | null = null

  function select(wanted: number, by: 'hover' | 'plot' | 'button'): void {
    index.value = Math.max(0, Math.min(points().length - 1, wanted))
    if (by !== 'hover') anchor = index.value
    showsReadout.value = by !== 'button'
    isAnnounced.value = by === 'button'
  }

  function leave(): void {
    showsReadout.value = false
    index.value = anchor ?? index.value
  }

  function onKey(event: KeyboardEvent): void {
    const step = KEY_STEPS[event.key]
    if (step === undefined) return
    event.preventDefault()
    select(index.value + step, 'plot')
  }

  watch(
    [points, initialPeriod],
    ([all, wanted]) => {
      const found = all.findIndex(({ period }) => period === wanted)
      anchor = found < 0 ? null : found
      index.value = anchor ?? Math.max(0, all.length - 1)
      showsReadout.value = false
    },
    { immediate: true },
  )

  return { index, showsReadout, isAnnounced, select, leave, onKey }
}

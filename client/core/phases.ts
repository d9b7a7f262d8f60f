import { type Ref, shallowRef, watch } from 'vue'

/** What follows an event in each phase. An event that a phase doesn't name changes nothing there. */
export type PhaseTable<Phase extends string, Event extends string> = Readonly<
  Record<Phase, Readonly<Partial<Record<Event, Phase>>>>
>

export interface Phases<Phase extends string, Event extends string> {
  readonly phase: Readonly<Ref<Phase>>
  isAt(...phases: Phase[]): boolean
  /** The only way to change the phase. Called within an effect of a change, it waits for the others. */
  apply(event: Event): void
  /**
   * Runs `begin` with each entry into one of these phases from outside them, and what that returned when they
   * are left: whatever begins with a phase ends with it.
   */
  during(phases: readonly Phase[], begin: () => (() => void) | void): void
}

/** A thing that several events can reach in several phases, as one table. Needs a scope for its effects. */
export function createPhases<Phase extends string, Event extends string>(
  first: NoInfer<Phase>,
  table: PhaseTable<Phase, Event>,
): Phases<Phase, Event> {
  const phase = shallowRef(first) as Ref<Phase>
  const waiting: Event[] = []
  let isApplying = false

  const isAt = (...phases: Phase[]): boolean => phases.includes(phase.value)

  function apply(event: Event): void {
    waiting.push(event)
    if (isApplying) return
    isApplying = true
    try {
      for (let next = waiting.shift(); next !== undefined; next = waiting.shift()) {
        phase.value = table[phase.value][next] ?? phase.value
      }
    } finally {
      isApplying = false
      waiting.length = 0
    }
  }

  return {
    phase,
    isAt,
    apply,
    during(phases, begin) {
      watch(
        () => isAt(...phases),
        (isNow, _before, onCleanup) => {
          const end = isNow && begin()
          if (end) onCleanup(end)
        },
        { flush: 'sync', immediate: true },
      )
    },
  }
}

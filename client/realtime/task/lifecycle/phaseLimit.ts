/** A time limit for the phase that the task is in. Whatever changes the status takes it back. */
import { watch } from 'vue'
import type { Timers } from '@shared/util/timers'
import type { TaskState } from '../state'

export interface PhaseLimit {
  set(ms: number, onEnd: () => void): void
  clear(): void
}

export function createPhaseLimit({ taskStatus }: Pick<TaskState, 'taskStatus'>, timers: Timers): PhaseLimit {
  let cancel: (() => void) | null = null

  function clear(): void {
    cancel?.()
    cancel = null
  }
  watch(taskStatus, clear, { flush: 'sync' })

  return {
    clear,
    set(ms, onEnd) {
      clear()
      cancel = timers.after(ms, () => {
        cancel = null
        onEnd()
      })
    },
  }
}

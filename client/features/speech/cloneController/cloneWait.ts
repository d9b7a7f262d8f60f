/** What the controller waits for from the service: the answer to an enable, or the end of a reset. */
import { computed, ref, shallowRef } from 'vue'
import type { PanelIndex } from '@/core/deviceSettings'
import type { TtsSound } from '@/realtime/task'
import type { CloneScope } from './cloneSwitches'

export interface PendingEnable {
  scope: CloneScope
  panel: PanelIndex | null
}

/**
 * An enable and a reset share isWaiting, but only an enable fills pending. A reset therefore shows
 * as waiting with no pending action.
 */
export function createCloneWait(players: readonly TtsSound[]) {
  const pending = shallowRef<PendingEnable | null>(null)
  const isWaiting = ref(false)
  // Pairs each pause with one resume, so end() never wakes players that were not paused here.
  let isSynthesisPaused = false

  function beginEnable(enable: PendingEnable): void {
    pending.value = enable
    isWaiting.value = true
  }

  function beginReset(): void {
    isWaiting.value = true
    // A second call before end() doesn't pause the queues again.
    if (!isSynthesisPaused) for (const player of players) player.pauseTtsFetchQueue()
    isSynthesisPaused = true
  }

  // Ends either kind of wait and may be called when there is none, as the failure paths do.
  function end(): void {
    pending.value = null
    isWaiting.value = false
    if (isSynthesisPaused) for (const player of players) player.resumeTtsFetchQueue()
    isSynthesisPaused = false
  }

  return {
    pending,
    beginEnable,
    beginReset,
    end,
    exposed: {
      isVoiceCloneActionAwaitingResponse: isWaiting,
      isVoiceCloneEnablePending: computed(() => pending.value !== null),
      pendingVoiceCloneAction: computed(() => pending.value && ('enable' as const)),
      pendingVoiceClonePanelIndex: computed(() => pending.value?.panel ?? null),
    },
  }
}

export type CloneWait = ReturnType<typeof createCloneWait>

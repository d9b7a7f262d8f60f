/*
 * Turns the floating window's play-pause request into resume, pause or start of the task, until
 * the scope ends.
 */
import { onScopeDispose } from 'vue'
import { desktopApi } from '@/core/platform'
import { useTransRecordStore } from '@/realtime/task'

/** The floating window's button only asks. What it means is decided here, where the task lives. */
export function usePlayPauseRequests(): void {
  const task = useTransRecordStore()
  const api = desktopApi()

  async function togglePlayPause(): Promise<void> {
    // A watched presentation is not this user's to pause.
    if ((await api?.getMacPipState?.())?.mode === 'viewer') return
    // A lasting pause is tested first. A status that fits no branch, such as one under way, does
    // nothing.
    if (task.staysPaused) await task.resumeTransTask('refresh', 'task_resume', 'pip')
    else if (task.canPause) await task.pauseTransTask()
    else if (task.taskStatus === 'idle') await task.startTransTask()
  }

  const unsubscribe = api?.onMacPipControlAction?.((action) => {
    if (action !== 'toggle-play-pause') return
    togglePlayPause().catch((error: unknown) => console.error('[macPip] Failed to pause or resume:', error))
  })
  onScopeDispose(() => unsubscribe?.())
}

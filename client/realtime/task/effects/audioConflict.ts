/** The microphone is lost to the running task, whatever page is open. The task pauses and explains. */
import { onScopeDispose } from 'vue'
import { AUDIO_CONFLICT_EVENT, type AudioConflict, type AudioConflictReason } from '@/audio'
import type { TaskState } from '../state'
import type { PauseTaskOptions } from '../types'

/** Like a source that is gone for good, it counts even while the service prepares a cloned voice. */
const LASTING_INTERRUPTION: AudioConflictReason = 'audio_input_interrupted_timeout'

export interface AudioConflictOptions {
  task: TaskState
  isPreparingVoice(): boolean
  isInputLost(): boolean
  pauseTransTask(request: PauseTaskOptions): Promise<unknown>
  explain(): void
}

export function watchAudioConflicts(options: AudioConflictOptions): void {
  async function pauseFor({ reason }: AudioConflict): Promise<void> {
    const isLasting = reason === LASTING_INTERRUPTION || options.isInputLost()
    if (options.isPreparingVoice() && !isLasting) return
    if (options.task.taskStatus.value !== 'running') return
    try {
      await options.pauseTransTask({
        reason: 'audio_conflict_other_audio_app',
        properties: { audio_conflict_reason: reason },
      })
      options.explain()
    } catch (error) {
      console.error('[TransRecord] the task did not pause after an audio conflict:', error)
    }
  }

  const onEvent = (event: Event): void => void pauseFor((event as CustomEvent<AudioConflict>).detail)
  window.addEventListener(AUDIO_CONFLICT_EVENT, onEvent)
  onScopeDispose(() => window.removeEventListener(AUDIO_CONFLICT_EVENT, onEvent))
}

import type { CaptureState } from '../state'

export const AUDIO_CONFLICT_EVENT = 'audioConflict'

export type AudioConflictReason = 'audio_input_interrupted' | 'audio_input_interrupted_timeout'

export interface AudioConflict {
  reason: AudioConflictReason
}

/** Something else took the input. The home screen pauses the task on this. */
export function dispatchAudioConflict(reason: AudioConflictReason = 'audio_input_interrupted'): void {
  console.warn('[AudioStream] audio conflict:', reason)
  const detail: AudioConflict = { reason }
  window.dispatchEvent(new CustomEvent(AUDIO_CONFLICT_EVENT, { detail }))
}

/** No source delivers any more, and none comes back without the user. */
export function reportLostInput(state: CaptureState): void {
  state.isInputLost = true
  dispatchAudioConflict()
}

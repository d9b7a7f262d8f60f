export const AUDIO_CONFLICT_EVENT = 'audioConflict'

export type AudioConflictReason = 'audio_input_interrupted' | 'audio_input_interrupted_timeout'

/** Something else took the input. The home screen pauses the task on this. */
export function dispatchAudioConflict(reason: AudioConflictReason = 'audio_input_interrupted'): void {
  console.warn('[AudioStream] audio conflict:', reason)
  window.dispatchEvent(new CustomEvent(AUDIO_CONFLICT_EVENT, { detail: { reason } }))
}

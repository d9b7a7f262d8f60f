/*
 * Builds a health record from a state; without a context or track it says 'unavailable', 'none'
 * and not muted.
 */
import type { TtsPlaybackHealth } from '@/realtime/task'

export const healthOf = (
  state: TtsPlaybackHealth['state'],
  context?: AudioContext | null,
  track?: MediaStreamTrack,
): TtsPlaybackHealth => ({
  state,
  audioContextState: context?.state ?? 'unavailable',
  trackReadyState: track?.readyState ?? 'none',
  trackMuted: track?.muted ?? false,
})

import type { MissedSpeech } from '@/realtime/results'
import type { CallTranscriptLine } from './lines'

/** Where this side or the other lost the line, and with it what was said until it was back: nobody repeats that. */
export interface CallGap extends Pick<CallTranscriptLine, 'key' | 'order' | 'atMs'> {
  readonly missedMs: MissedSpeech['disconnectedMs']
}

/** Gaps without a word between them are one. Its length is known only where that of each is. */
export function addGap(gaps: readonly CallGap[], gap: CallGap): readonly CallGap[] {
  const last = gaps.at(-1)
  if (last?.order !== gap.order) return [...gaps, gap]
  const isKnown = last.missedMs !== null && gap.missedMs !== null
  return [...gaps.slice(0, -1), { ...last, missedMs: isKnown ? last.missedMs + gap.missedMs : null }]
}

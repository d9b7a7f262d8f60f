/** Finds a clip that has come to a standstill: of its end nothing else would ever tell. */
import { steadyTimers } from '@/core/timers'
import type { TtsReadyItem } from '@/realtime/task'
import type { SpeechOutput } from '../output/types'

const LOOK_EVERY_MS = 1000
/** Looks without any movement that a clip is granted. */
const PATIENCE = 8
/** Speech is never coded more thinly, so the size of a clip says how long it lasts at most. */
const LEAST_CHARACTERS_PER_SECOND = 2500

export interface ClipWatchOptions {
  clip: TtsReadyItem
  output: Pick<SpeechOutput, 'readPosition' | 'hasLostClip'>
  /** The clip was paused, and whoever did it may go on with it. */
  isHeld(): boolean
  onStandstill(): void
}

/** Answers how to end the watch. */
export function watchClip({ clip, output, isHeld, onStandstill }: ClipWatchOptions): () => void {
  const longest = clip.audioDataBase64.length / LEAST_CHARACTERS_PER_SECOND
  let position: number | undefined
  let looks = 0

  return steadyTimers.every(LOOK_EVERY_MS, () => {
    const before = position
    position = output.readPosition()?.currentTime
    const isMeasured = position !== undefined
    looks = isHeld() || (isMeasured && position !== before) ? 0 : looks + 1
    if (output.hasLostClip() || looks > PATIENCE + (isMeasured ? 0 : longest)) onStandstill()
  })
}

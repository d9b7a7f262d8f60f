/** What the player shows, whichever engine makes the sound. */
import { ref, shallowRef } from 'vue'
import type { RecordingListRow } from '@shared/desktop/recordings'
import type { RecordingPlaybackPhase } from '@shared/phoneRecordings'
import { createLatest, type IsCurrent } from '@shared/util/latest'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { playback_rules_default, type PlaybackEvent, type PlaybackTap } from '@/realtime/speakers'
import type { OpenLibrary } from '../library/owner'

/**
 * In milliseconds, so 15 seconds.
 */
export const PREPARE_TIMEOUT_MS = 15_000

/** One tap on a recording. */
export interface PlayOrder {
  library: OpenLibrary
  row: RecordingListRow
  action: PlaybackTap
  wasOpen: boolean
  /**
   * To be asked again after every wait, before the state is touched.
   */
  isCurrent: IsCurrent
  loadWaveform(): void
}

/**
 * The refs are handed out twice: flat for the player and its engines to write, and grouped as
 * shown for the player to expose to the store.
 */
export function createPlayerState() {
  const shown = {
    currentId: ref<string | null>(null),
    phase: ref<RecordingPlaybackPhase>('closed'),
    playing: ref(false),
    /** Seconds. */
    position: ref(0),
    duration: ref(0),
    rate: ref(1),
    /** One peak of 0 to 255 for each 100 ms. */
    waveform: shallowRef<readonly number[]>([]),
  }

  // The new phase follows from the event alone, whatever the phase was before. Changing phase
  // through here keeps playing in step with it.
  function apply(event: PlaybackEvent): void {
    shown.phase.value = playback_rules_default.events[event]
    shown.playing.value = shown.phase.value === 'playing'
  }

  return { ...shown, shown, apply, requests: createLatest() }
}

export type PlayerState = ReturnType<typeof createPlayerState>

export const warnPlayFailed = (): void => void toast.warning(t('recordings.playFailed'))

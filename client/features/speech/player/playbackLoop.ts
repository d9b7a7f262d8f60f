/** Hands the clips of the queue to the output, one at a time. */
import { computed, ref, shallowRef } from 'vue'
import { isIosApp } from '@/core/platform'
import { getTtsGapWaitMs, getTtsPlaybackRate } from '@/realtime/speech'
import type { TtsReadyItem } from '@/realtime/task'
import type { SpeechOutput } from '../output/types'
import { releaseClip } from './clips'
import { watchClip } from './clipWatch'
import type { SpeechQueue } from './speechQueue'

/** After a phone call the sound takes a moment to come back. A clip that waits for it isn't paused. */
const START_MS = 500

export interface PlaybackLoopOptions {
  queue: SpeechQueue
  output: SpeechOutput
  mayStart(): boolean
  /** There is room in the queue, or its first sentence takes long. */
  refill(): void
  /** The user is to be told that a clip came to a standstill. */
  onStandstill(): void
}

/** From the moment a clip is handed to the output until it ends, fails or is stopped. */
interface PlaySession {
  readonly clip: TtsReadyItem
  readonly abort: AbortController
  readonly begunAt: number
}

export function createPlaybackLoop(options: PlaybackLoopOptions) {
  const { queue, output, mayStart, refill } = options
  const session = shallowRef<PlaySession | null>(null)
  const lastPlayStatus = ref<'success' | 'error' | null>(null)
  const lastPlayTime = ref<string | null>(null)
  /** A headset's button, the media panel or a call has paused the clip. */
  const isHeld = computed(() => session.value !== null && output.health.value.state === 'suspended')
  let gapTimer: ReturnType<typeof setTimeout> | undefined

  function endSession(): void {
    const ended = session.value
    if (!ended) return
    session.value = null
    ended.abort.abort()
    releaseClip(ended.clip)
  }

  function play(clip: TtsReadyItem): void {
    const abort = new AbortController()
    const { signal } = abort
    const finish = (hasFailed: boolean): void => {
      if (signal.aborted) return
      if (hasFailed) lastPlayStatus.value = 'error'
      endSession()
      advance()
    }
    session.value = { clip, abort, begunAt: performance.now() }
    const stopWatching = watchClip({ clip, output, isHeld: () => isHeld.value, onStandstill: giveUp })
    signal.addEventListener('abort', stopWatching)
    output.play({
      clip,
      signal,
      rate: getTtsPlaybackRate(queue.backlog.value, isIosApp()),
      onStarted() {
        if (signal.aborted) return
        lastPlayStatus.value = 'success'
        lastPlayTime.value = new Date().toLocaleTimeString()
      },
      onEnded: () => finish(false),
      onFailed: () => finish(true),
    })
  }

  /** Does whatever can be done now. Safe to call after any change. */
  function advance(): void {
    clearTimeout(gapTimer)
    if (!session.value && mayStart()) {
      const clip = queue.takeNextClip()
      if (clip) play(clip)
      // A late sentence is never skipped: it is looked for again.
      else if (queue.backlog.value > 0) gapTimer = setTimeout(advance, getTtsGapWaitMs(queue.backlog.value))
    }
    refill()
  }

  function stop(): void {
    clearTimeout(gapTimer)
    endSession()
    output.stop()
  }

  function giveUp(): void {
    console.warn('[TTS] the clip came to a standstill')
    lastPlayStatus.value = 'error'
    options.onStandstill()
    stop()
    advance()
  }

  /** Something new was said, which a clip that is paused must not hold up. */
  function goOn(): void {
    const begunAt = session.value?.begunAt ?? 0
    if (isHeld.value && performance.now() - begunAt > START_MS) stop()
    advance()
  }

  return {
    advance,
    goOn,
    stop,
    isHeld,
    exposed: {
      lastPlayStatus,
      lastPlayTime,
      currentPlayingText: computed(() => session.value?.clip.text ?? null),
      currentPlayingTransType: computed(() => session.value?.clip.transType ?? null),
      currentPlayingSentenceKeys: computed(() => session.value?.clip.sentenceKeys ?? []),
      hasPendingPlaySession: (): boolean => session.value !== null,
    },
  }
}

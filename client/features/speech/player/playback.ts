/** Queue, synthesis, gate and loop of one player, and the ways in which they are stopped together. */
import { ref, type Ref } from 'vue'
import type { SpeechOutput } from '../output/types'
import type { PlayerNotices } from '../synthesis/playerNotices'
import { createSynthesizer } from '../synthesis/synthesizer'
import { createPlaybackGate } from './playbackGate'
import { createPlaybackLoop } from './playbackLoop'
import type { PlayerSettings } from './playerSettings'
import { createSpeechQueue } from './speechQueue'

export interface PlaybackOptions {
  settings: PlayerSettings
  output: SpeechOutput
  notices: PlayerNotices
  isServerSpeaking: Readonly<Ref<boolean>>
}

export function createPlayback({ settings, output, notices, isServerSpeaking }: PlaybackOptions) {
  const queue = createSpeechQueue()
  const isPaused = ref(false)
  let clearings = 0

  const gate = createPlaybackGate(() => settings.delaySeconds.value, advance)
  const synthesizer = createSynthesizer({
    queue,
    settings,
    notices,
    requeue,
    onSettled(hasFailed) {
      if (hasFailed) loop.exposed.lastPlayStatus.value = 'error'
      advance()
    },
  })
  const loop = createPlaybackLoop({
    queue,
    output,
    mayStart: () => gate.isOpen.value && !isPaused.value,
    onStandstill: notices.showUnavailable,
    refill() {
      if (settings.options.enabled && !isPaused.value && !isServerSpeaking.value) synthesizer.refill()
    },
  })

  function advance(): void {
    loop.advance()
  }

  /** The service's own clips stay audio: nobody would synthesise them again. */
  function stopAndKeepUnheard(): void {
    loop.stop()
    if (!isServerSpeaking.value) queue.turnBackIntoText()
  }

  function resume(): void {
    isPaused.value = false
    advance()
  }

  /** Everything that wasn't heard yet is synthesised again, in the voice that is set now. */
  function requeue(): void {
    stopAndKeepUnheard()
    resume()
  }

  function pause(): void {
    if (isPaused.value) return
    isPaused.value = true
    stopAndKeepUnheard()
  }

  function jumpToLatest(): void {
    if (queue.backlog.value === 0) return
    loop.stop()
    queue.keepOnlyNewest()
    resume()
  }

  function clear(): void {
    clearings += 1
    loop.stop()
    queue.clear()
    isPaused.value = false
    gate.open()
  }

  /** Answers a test that stays true until the player is cleared. */
  function holdUntilCleared(): () => boolean {
    const held = clearings
    return () => held === clearings
  }

  const { exposed } = loop
  return {
    queue,
    gate,
    isPaused,
    exposed,
    advance,
    goOn: loop.goOn,
    isHeld: loop.isHeld,
    requeue,
    pause,
    resume,
    jumpToLatest,
    clear,
    holdUntilCleared,
  }
}

export type Playback = ReturnType<typeof createPlayback>

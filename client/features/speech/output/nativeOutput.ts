/** Plays clips through a phone's own player. */
import { watch } from 'vue'
import type { ClipPlayback, NativeTtsPlayer, OutputContext, OutputPath } from './types'

/**
 * Turns a rejected call into false, so that play and revive treat it like a player that answered
 * no.
 */
const logFailure = (what: string) => (error: unknown) => {
  console.warn(`[TTS] the native player could not ${what}:`, error)
  return false
}

export function useNativeOutput(player: NativeTtsPlayer, context: OutputContext): OutputPath {
  const { setState, isPlaying, volume } = context
  let current: ClipPlayback | null = null

  // A clip that never started fails without onUnplayable; a failure that the player reports later,
  // or that resume throws, calls it too.
  function fail(playback: ClipPlayback, { isTold }: { isTold: boolean }): void {
    if (playback.signal.aborted) return
    setState('unavailable')
    if (isTold) context.onUnplayable()
    playback.onFailed()
  }

  async function play(playback: ClipPlayback): Promise<void> {
    const { clip, rate, signal } = playback
    current = playback
    context.report('tts_attempt')
    const hasStarted = await player
      .play({
        audioDataBase64: clip.audioDataBase64,
        volume: volume.value,
        playbackRate: rate,
        onFailed: () => fail(playback, { isTold: true }),
        onEnded() {
          if (signal.aborted) return
          setState('ready')
          playback.onEnded()
        },
      })
      .catch(logFailure('play'))
    // A short clip may be over before its start is confirmed.
    if (signal.aborted) return
    if (!hasStarted) return fail(playback, { isTold: false })
    setState('playing')
    playback.onStarted()
  }

  async function revive(attempt: Promise<boolean>): Promise<boolean> {
    const isUsable = await attempt.catch(logFailure('be prepared'))
    // isPlaying decides, not the last state: after a failure it is false, so 'unavailable' becomes
    // 'ready', while a running clip stays 'playing'.
    if (isUsable) setState(isPlaying.value ? 'playing' : 'ready')
    else setState('unavailable')
    return isUsable
  }

  async function resume(): Promise<void> {
    const playback = current
    // hasPlayback is optional, and a player without it is not resumed here.
    if (!playback || !player.hasPlayback?.()) return
    try {
      await player.resume?.()
    } catch (error) {
      logFailure('resume')(error)
      fail(playback, { isTold: true })
    }
  }

  // Sent at once and not awaited; a clip that starts later brings along the volume of that moment.
  watch(volume, (level) => player.setVolume(level).catch(logFailure('change its volume')), { flush: 'sync' })

  return {
    play: (playback) => void play(playback),
    stop() {
      // current outlives its clip, as neither an end nor a failure clears it. A later stop
      // therefore still reaches the player, and turns 'unavailable' into 'ready'.
      if (!current) return
      current = null
      setState('ready')
      player.stop().catch(logFailure('stop'))
    },
    prepare: () => revive(player.prepare()),
    recover: () => revive(player.recover()),
    resume: () => void resume(),
    readPosition: () => player.readPlaybackPosition?.() ?? null,
    // Of a clip that is cancelled, as by a phone call, neither the end nor a failure is reported.
    hasLostClip: () => isPlaying.value && player.hasPlayback?.() === false,
    dispose: () => player.dispose(),
  }
}

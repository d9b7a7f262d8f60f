/** Plays clips through one audio element, on the chosen device and with a level meter. */
import { watch } from 'vue'
import { isIosApp } from '@/core/platform'
import { useUiStore } from '@/core/ui'
import { setVolume, silence, unlockOnPress } from '@/kit/audioElement'
import type { TtsPlaybackHealth } from '@/realtime/task'
import { useLevelMeter } from './levelMeter'
import { createMeterGraph } from './meterGraph'
import { createOutputDevice } from './outputDevice'
import { createPlaceholder } from './placeholder'
import type { ClipPlayback, OutputContext, OutputPath } from './types'
import { keepVirtualMicConnected } from './virtualMic'
import { createWebAudioTtsPlayer } from './webAudioPlayer'

/**
 * An element's own error is a MediaError, not a DOMException, so it matches no name here and
 * counts as broken audio.
 */
const isNamed = (error: unknown, name: string): boolean =>
  error instanceof DOMException && error.name === name

/**
 * A clip reaches the element in one of two ways: as a stream from webAudio in the iPhone app, or
 * by its address in src, which also serves when the stream fails. The placeholder uses the same
 * element, so resume, recover and applyVolume first ask what it holds.
 */
export function useElementOutput(context: OutputContext): OutputPath {
  const { setState, volume, isPlaying } = context
  const element = new Audio()
  const webAudio = isIosApp() ? createWebAudioTtsPlayer({ onHealthChange }) : null
  const placeholder = createPlaceholder(element, volume, isIosApp())
  // device and graph need each other: the function reads graph only when the sinks are asked for,
  // which must not happen before the next statement has run.
  const device = createOutputDevice(() => graph.sinks())
  const graph: ReturnType<typeof createMeterGraph> = createMeterGraph({
    element,
    isWanted: !isIosApp(),
    applyDevice: device.apply,
    onDeviceLost: device.giveUp,
    onStateChange: follow,
  })
  let current: ClipPlayback | null = null

  const isPlayedDirectly = (): boolean => current !== null && element.src === current.clip.audioUrl

  // The record is stored whole and not through setState, which would put 'unavailable' and 'none'
  // in place of the states of context and track.
  function onHealthChange(health: TtsPlaybackHealth): void {
    context.health.value = health
    isPlaying.value = health.state === 'playing'
    context.report('tts_health', element)
  }

  function stop(): void {
    if (!current) return
    // Cleared before the element is touched: follow then no longer takes it for a playing clip,
    // and a pause that comes of stopping isn't shown as 'suspended'.
    current = null
    webAudio?.stop()
    // After a failure the state is 'unavailable' and isPlaying is false, so the state is left as
    // it is.
    if (isPlaying.value || context.health.value.state === 'suspended') setState('ready')
    placeholder.enter()
  }

  function finish(playback: ClipPlayback, outcome: 'onEnded' | 'onFailed'): void {
    if (playback.signal.aborted) return
    setState(outcome === 'onEnded' ? 'ready' : 'unavailable')
    playback[outcome]()
    // Unless the next clip has just taken the element, it lets go of this one.
    if (current === playback) stop()
  }

  // Broken audio can come here twice, by the 'error' event and by the rejected play(). The second
  // is dropped only if the signal has been aborted by then.
  function fail(playback: ClipPlayback, error: unknown): void {
    // Paused before it could begin, it may still go on.
    if (playback.signal.aborted || isNamed(error, 'AbortError')) return
    console.error('[TTS] the clip could not be played:', error)
    context.report('tts_failed', element)
    // A press helps against the browser's rule, and not against broken audio.
    if (isNamed(error, 'NotAllowedError')) useUiStore().showPlayTtsMask = true
    else context.onUnplayable()
    finish(playback, 'onFailed')
  }

  /** Not only we start and pause the element: a headset does, the media panel, a phone call. */
  function follow(): void {
    // At its end an element fires 'pause' before 'ended'; without the check for ended, a finished
    // clip would pass through 'suspended'.
    if (!isPlayedDirectly() || element.ended) return
    // An element that runs into a suspended context can't be heard: it counts as 'suspended', wake
    // is tried, and the context's change to 'running' leads back here to set 'playing'.
    setState(element.paused || graph.isSilenced() ? 'suspended' : 'playing')
    if (!element.paused) void graph.wake()
  }

  function onAudible(): void {
    follow()
    void keepVirtualMicConnected()
  }

  async function playDirectly(playback: ClipPlayback): Promise<void> {
    const { clip, rate, signal } = playback
    context.report('tts_fallback', element)
    // The listeners go with the signal, since the element is shared: left in place, they would
    // take the next clip's end for this one's.
    element.addEventListener('playing', onAudible, { signal })
    element.addEventListener('pause', follow, { signal })
    element.addEventListener('ended', () => finish(playback, 'onEnded'), { signal })
    element.addEventListener('error', () => fail(playback, element.error), { signal })
    element.src = clip.audioUrl
    setVolume(element, volume.value)
    // Set after src, because a new address resets playbackRate to its default.
    Object.assign(element, { playbackRate: rate, preservesPitch: true })
    await element.play()
    if (!signal.aborted) context.report('tts_fallback_started', element)
  }

  async function playAsStream(playback: ClipPlayback): Promise<boolean> {
    const { clip, rate: playbackRate, signal } = playback
    const onEnded = () => finish(playback, 'onEnded')
    try {
      const options = {
        audioDataBase64: clip.audioDataBase64,
        player: element,
        volume: volume.value,
        playbackRate,
        onEnded,
      }
      if (await webAudio?.play(options)) return true
    } catch (error) {
      console.warn('[TTS] the clip is played without Web Audio:', error)
    }
    // Once this clip is aborted, the stream may already belong to the next one, which must not be
    // stopped.
    if (!signal.aborted) webAudio?.stop()
    return false
  }

  /** Waits for nothing that is in order already: any wait here is a pause between two sentences. */
  async function play(playback: ClipPlayback): Promise<void> {
    const { signal } = playback
    // Set before the first wait, so that finish can see at once whether its callback has started
    // another clip.
    current = playback
    context.report('tts_attempt', element)
    placeholder.leave()
    if (!device.isApplied()) await device.apply()
    const isStreamed = webAudio !== null && !signal.aborted && (await playAsStream(playback))
    if (!isStreamed && !signal.aborted) await playDirectly(playback)
    playback.onStarted()
  }

  async function resume(): Promise<void> {
    const playback = current
    await device.apply()
    // Another clip may have begun during the wait, and that one starts itself.
    if (!playback || playback !== current) return
    void graph.wake()
    const holdsClip = isPlayedDirectly() || webAudio?.ownsPlayerSource(element)
    if (holdsClip && element.paused) await element.play().catch((error: unknown) => fail(playback, error))
  }

  async function prepare(): Promise<boolean> {
    await device.apply()
    if (webAudio) return webAudio.prepare()
    // Setting 'ready' in the middle of a clip would turn isPlaying off.
    if (!current) setState('ready')
    return true
  }

  async function recover(): Promise<boolean> {
    const playback = current
    await device.apply()
    if (!webAudio || isPlayedDirectly()) return resume().then(() => true)
    if (await webAudio.recover()) return true
    // The element still holds a stream that can't be revived, so the clip's owner is told through
    // onFailed instead of waiting for an end.
    if (playback && webAudio.ownsPlayerSource(element)) finish(playback, 'onFailed')
    return false
  }

  // Between clips neither case holds; the next clip reads the volume when it starts.
  function applyVolume(level: number): void {
    if (webAudio?.ownsPlayerSource(element)) webAudio.setVolume(level)
    else if (isPlayedDirectly()) setVolume(element, level)
  }

  watch(volume, applyVolume, { flush: 'sync' })
  // Some platforms pause an element whose device changes.
  watch(device.configured, () => void (isPlaying.value ? resume() : device.apply()))
  useLevelMeter(element, isPlaying, graph.analyser)
  placeholder.enter()
  if (!webAudio) unlockOnPress(element)

  return {
    play: (playback) => void play(playback).catch((error: unknown) => fail(playback, error)),
    stop,
    prepare,
    recover,
    resume: () => void resume(),
    readPosition: () =>
      isPlayedDirectly()
        ? { source: element.src, currentTime: element.currentTime, duration: element.duration }
        : null,
    hasLostClip: () => false,
    async dispose() {
      current = null
      placeholder.leave()
      // Both begin to close before the element is emptied but are awaited last, so the sound ends
      // without waiting for them.
      const closing = Promise.all([webAudio?.dispose(), graph.dispose()])
      element.srcObject = null
      silence(element)
      await closing
    },
  }
}

/**
 * Decodes a clip and feeds it to an audio element as a stream. The iPhone app tries this first, and
 * gives the element the file only when it fails.
 */
import type { TtsPlaybackHealth } from '@/realtime/task'
import { decodeAudioBytes } from '../player/clips'
import { healthOf } from './health'

/**
 * The states a player can report, taken from the shared health type so that the two can't drift
 * apart.
 */
type State = TtsPlaybackHealth['state']

export interface WebAudioPlayOptions {
  audioDataBase64: string
  player: HTMLAudioElement
  volume: number
  playbackRate?: number
  onEnded(): void
}

/**
 * One for each clip, since a source node can be started only once. The context and the element
 * outlive it.
 */
interface Graph {
  source: AudioBufferSourceNode
  gain: GainNode
  stream: MediaStream
  player: HTMLAudioElement
  /** On the context's clock; unknown until the element has started. */
  endsAt: number
  /** Ends what listens to the element, which is there for all clips. */
  listening: AbortController
}

/**
 * The volume lies on the gain node alone. The element is set to 1, so that 0.5 is heard as 0.5
 * instead of being multiplied by what the element had before, and setVolume has a single place to
 * change.
 */
function buildGraph(context: AudioContext, buffer: AudioBuffer, options: WebAudioPlayOptions): Graph {
  const { player, playbackRate = 1 } = options
  const source = Object.assign(context.createBufferSource(), { buffer })
  const gain = context.createGain()
  const destination = context.createMediaStreamDestination()
  source.playbackRate.value = playbackRate
  gain.gain.value = options.volume
  source.connect(gain).connect(destination)
  player.pause()
  player.removeAttribute('src')
  Object.assign(player, { srcObject: destination.stream, loop: false, muted: false, volume: 1 })
  player.load()
  return {
    source,
    gain,
    stream: destination.stream,
    player,
    endsAt: Infinity,
    listening: new AbortController(),
  }
}

/**
 * The listeners go first, so that what happens to the element from here on isn't reported for this
 * clip. The stream is taken from the element only if it is still this one, as another source may
 * have replaced it.
 */
function tearDown({ source, gain, stream, player, listening }: Graph): void {
  listening.abort()
  source.stop()
  source.disconnect()
  gain.disconnect()
  for (const track of stream.getTracks()) track.stop()
  if (player.srcObject === stream) player.srcObject = null
}

export function createWebAudioTtsPlayer({
  onHealthChange,
}: {
  onHealthChange(now: TtsPlaybackHealth): void
}) {
  let context: AudioContext | null = null
  let graph: Graph | null = null
  let health = healthOf('idle')
  // Raised by each stop. A play that waits compares its own number afterwards and gives up when it
  // differs, so a slow decoding can't start over a later clip.
  let generation = 0
  let isDisposed = false

  const track = () => graph?.stream.getAudioTracks()[0]
  const isTrackAudible = (): boolean => track()?.readyState === 'live' && !track()?.muted

  // The order decides: a context that doesn't run outweighs whatever the graph says. Before the
  // element has started, endsAt is Infinity, so a new graph can't pass for a finished one.
  function derivedState(): State {
    if (isDisposed) return 'disposed'
    if (!context) return 'idle'
    if (context.state !== 'running') return 'suspended'
    if (!graph || context.currentTime >= graph.endsAt) return 'ready'
    return isTrackAudible() && !graph.player.paused ? 'playing' : 'suspended'
  }

  // Disposal outweighs the state that is passed in, so a failure that arrives late can't bring a
  // disposed player back to 'unavailable'.
  function report(state = derivedState()): State {
    health = healthOf(isDisposed ? 'disposed' : state, context, track())
    onHealthChange(health)
    return health.state
  }

  async function ensureContext(): Promise<AudioContext | null> {
    if (isDisposed) return null
    try {
      if (!context || context.state === 'closed') {
        context = new AudioContext()
        context.addEventListener('statechange', () => report())
      }
      // The state is read again after the wait, and a context that still doesn't run counts as
      // suspended, not as broken.
      if (context.state !== 'running') await context.resume()
      if (context.state === 'running') return context
      report('suspended')
    } catch (error) {
      console.warn('[TTS] the audio context is not available:', error)
      report('unavailable')
    }
    return null
  }

  function stop(): void {
    // Raised even without a graph, because a clip may be decoding that has none yet.
    generation += 1
    if (!graph) return
    tearDown(graph)
    graph = null
    report()
  }

  async function start(started: Graph, clock: AudioContext, onEnded: () => void): Promise<boolean> {
    const { source, player } = started
    graph = started
    for (const event of ['mute', 'unmute', 'ended']) {
      track()?.addEventListener(event, () => graph === started && report())
    }
    const { signal } = started.listening
    for (const event of ['pause', 'playing']) player.addEventListener(event, () => report(), { signal })
    // Stopping the source also fires this event, but later, when the graph is no longer this one;
    // so onEnded tells only of a natural end. The graph is torn down before the callback, which
    // may then start the next clip at once.
    source.addEventListener('ended', () => {
      if (graph !== started) return
      stop()
      onEnded()
    })
    source.start()
    try {
      await player.play()
    } catch (error) {
      // The wait for the element also breaks off when a stop or a newer clip takes its stream
      // away. That is no failure, so nothing is thrown.
      if (graph !== started) return false
      stop()
      report('unavailable')
      throw error
    }
    // A faster rate shortens the clip: 3 seconds at rate 1.5, started at 10 on the context's
    // clock, end at 10 + 3 / 1.5 = 12.
    started.endsAt = clock.currentTime + source.buffer!.duration / source.playbackRate.value
    return graph === started && report() === 'playing'
  }

  /** True when the clip can be heard. */
  async function play(options: WebAudioPlayOptions): Promise<boolean> {
    stop()
    const own = generation
    const running = await ensureContext()
    if (!running || own !== generation) return false
    const buffer = await running.decodeAudioData(decodeAudioBytes(options.audioDataBase64))
    if (own !== generation) return false
    // The context may have been suspended during the decoding. The report says so, and the answer
    // is false without a graph having been built.
    if (running.state !== 'running') return report() === 'playing'
    return start(buildGraph(running, buffer, options), running, options.onEnded)
  }

  // With no clip at hand, a running context is enough for success. With one, a dead or muted track
  // is not played again, and the report then answers false.
  async function recover(): Promise<boolean> {
    if (!(await ensureContext())) return false
    if (!graph) return report() === 'ready'
    try {
      if (isTrackAudible()) await graph.player.play()
    } catch (error) {
      console.warn('[TTS] the stream did not start again:', error)
      report('unavailable')
      return false
    }
    return report() === 'playing'
  }

  return {
    play,
    stop,
    recover,
    getHealth: (): TtsPlaybackHealth => health,
    ownsPlayerSource: (player: HTMLAudioElement): boolean =>
      graph !== null && player.srcObject === graph.stream,
    prepare: async (): Promise<boolean> => (await ensureContext()) !== null && report() !== 'disposed',
    // Without a graph the value is not kept: the next play brings its own volume.
    setVolume: (volume: number): void => void (graph && (graph.gain.gain.value = volume)),
    async dispose(): Promise<void> {
      if (isDisposed) return
      // Set before the stop, so that its report already says 'disposed' and a play that is still
      // waiting gets no new context.
      isDisposed = true
      stop()
      if (context && context.state !== 'closed') await context.close()
    },
  }
}

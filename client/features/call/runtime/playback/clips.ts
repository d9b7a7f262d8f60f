/** Whole clips, one at a time: through the context where it can, else through a media element. */
import { setVolume, silence, unlockOnPress } from '@/kit/audioElement'
import type { CallDiagnostics } from '../diagnostics'
import type { CallState } from '../state'
import { isTooOld } from './age'
import { type Bytes, detectCallAudioMime } from './audioBytes'
import { type Destination, type PlaybackGraph, usableGraph } from './graph'
import { hasTimedOut, route, wasRouted } from './routing'

export interface ClipNeeds {
  state: Pick<CallState, 'playbackVolume' | 'outputDeviceId'>
  destination: Destination
  diagnostics: CallDiagnostics
  onActivity(): void
  onRoutingFailed(error: unknown): void
}

interface Clip {
  file: Bytes
  arrivedAt: number
}

/** The clip whose turn it is. Whatever was begun for another one is void. */
interface Playing extends Clip {
  hasBegun?: boolean
  element?: HTMLAudioElement
  /** Silences what carries it now. */
  silence?(): void
  /** Goes on from where it is, on a media element. */
  reroute?(): void
}

export function toAudioElement(file: Bytes, element = new Audio()) {
  const url = URL.createObjectURL(new Blob([file], { type: detectCallAudioMime(file) }))
  const released = new AbortController()
  element.src = url
  return {
    element,
    signal: released.signal,
    release(): void {
      released.abort()
      silence(element)
      URL.revokeObjectURL(url)
    },
  }
}

export function createClipPlayer({
  state,
  destination,
  diagnostics,
  onActivity,
  onRoutingFailed,
}: ClipNeeds) {
  /** One for all clips, since a press unlocks only elements that are there. */
  const ownElement = new Audio()
  unlockOnPress(ownElement)
  let queue: Clip[] = []
  let playing: Playing | null = null
  /** When the last clip that was heard ended. */
  let quietSince = 0

  /** It was held up: since it came, or since the clip before it, nothing has been heard. */
  const isStale = ({ arrivedAt }: Clip): boolean =>
    !playing?.hasBegun && isTooOld(Date.now() - Math.max(arrivedAt, quietSince))

  function playNext(): void {
    playing?.silence?.()
    if (playing?.hasBegun) quietSince = Date.now()
    playing = queue.shift() ?? null
    onActivity()
    if (!playing) return
    const graph = usableGraph(destination)
    void (graph ? playInGraph(playing, graph) : playInElement(playing))
  }

  /** False for one that was held up for too long. The next one follows then. */
  function mayBegin(clip: Playing): boolean {
    if (playing !== clip) return false
    if (!isStale(clip)) return true
    playNext()
    return false
  }

  function finish(clip: Playing, failure?: { error: unknown }): void {
    if (playing !== clip) return
    if (failure) diagnostics.failed('element', failure.error)
    else diagnostics.ended()
    playNext()
  }

  /** No word is to be heard from a speaker that the user has just left. */
  async function routeElement(element: HTMLAudioElement): Promise<void> {
    let routedTo: string | undefined
    while (destination.switching || routedTo !== state.outputDeviceId) {
      await destination.switching
      routedTo = state.outputDeviceId
      if (routedTo || wasRouted(element)) await route(element, routedTo)
    }
  }

  async function playInElement(clip: Playing, fromSeconds = 0): Promise<void> {
    diagnostics.mark('element')
    const usable = hasTimedOut(ownElement) ? undefined : ownElement
    const { element, signal, release } = toAudioElement(clip.file, usable)
    Object.assign(clip, { element, silence: release, reroute: undefined })
    setVolume(element, state.playbackVolume)
    element.currentTime = fromSeconds
    element.addEventListener('playing', diagnostics.playing, { signal })
    element.addEventListener('ended', () => finish(clip), { signal })
    // By a headset's button or a phone call. What is said now matters more than its rest; one that ends is paused first.
    element.addEventListener('pause', () => element.ended || finish(clip), { signal })
    element.addEventListener('error', () => finish(clip, { error: element.error }), { signal })
    try {
      await routeElement(element)
    } catch (error) {
      if (playing === clip) onRoutingFailed(error)
      return
    }
    if (!mayBegin(clip)) return
    try {
      await element.play()
    } catch (error) {
      return finish(clip, { error })
    }
    if (mayBegin(clip)) clip.hasBegun = true
  }

  function startBuffer(clip: Playing, { context, volume }: PlaybackGraph, buffer: AudioBuffer): void {
    if (!mayBegin(clip)) return
    clip.hasBegun = true
    const source = context.createBufferSource()
    const onEnded = (): void => finish(clip)
    const startedAt = context.currentTime
    source.buffer = buffer
    source.connect(volume)
    source.addEventListener('ended', onEnded)
    source.start()
    diagnostics.observeBuffer(buffer)
    diagnostics.scheduled()
    clip.silence = () => {
      source.removeEventListener('ended', onEnded)
      source.stop()
    }
    clip.reroute = () => {
      const elapsed = context.currentTime - startedAt
      if (elapsed >= buffer.duration) return finish(clip)
      clip.silence?.()
      void playInElement(clip, elapsed)
    }
  }

  async function playInGraph(clip: Playing, graph: PlaybackGraph): Promise<void> {
    let stage = 'resume'
    try {
      if (graph.context.state !== 'running') {
        diagnostics.mark(stage)
        await graph.context.resume()
      }
      diagnostics.mark((stage = 'decode'))
      // Decoding empties the buffer that it is given.
      const buffer = await graph.context.decodeAudioData(clip.file.slice().buffer)
      stage = 'schedule'
      if (playing === clip && usableGraph(destination) === graph) return startBuffer(clip, graph, buffer)
    } catch (error) {
      diagnostics.failed(stage, error)
    }
    if (playing === clip) await playInElement(clip)
  }

  return {
    add(file: Bytes): void {
      // Nothing may be heard for hours, and the clips of all that time would pile up.
      queue = queue.filter((clip) => !isStale(clip))
      queue.push({ file, arrivedAt: Date.now() })
      if (!playing) playNext()
    },
    /** The clip whose turn it is may be finished. */
    skipWaiting: (): void => void (queue = []),
    stop(): void {
      queue = []
      playNext()
    },
    reroute: (): void => playing?.reroute?.(),
    element: (): HTMLAudioElement | undefined => playing?.element,
    isPlaying: (): boolean => playing !== null,
    queued: (): number => queue.length,
  }
}

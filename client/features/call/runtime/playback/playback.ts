/** All that a side of a call hears: the other's speech and the call's sounds, on the chosen speaker. */
import type { MobileAudioCallOutput } from '@/audio'
import { isAndroidApp } from '@/core/platform'
import { setVolume } from '@/kit/audioElement'
import type { CallDiagnostics, PlaybackSnapshot } from '../diagnostics'
import { createCallSounds } from '../sounds/callSounds'
import type { CallState, ReportDeviceError } from '../state'
import { toWav } from './audioBytes'
import { toAudioElement } from './clips'
import { type Destination, openGraph } from './graph'
import { createOutput } from './output'
import { watchOutputDevices } from './outputWatch'
import { supportsOutputSelection } from './routing'
import { createSpeech } from './speech'

const SILENCE_SAMPLE_RATE = 8000

export interface PlaybackNeeds {
  state: CallState
  diagnostics: CallDiagnostics
  arrivalAgeMs(): number
  onDeviceError: ReportDeviceError
}

/** Once a page has played something within a gesture of its user, it may play without one. */
function playSilence(): void {
  const { element, release } = toAudioElement(toWav([], SILENCE_SAMPLE_RATE))
  // The release is passed for both outcomes, so the object URL is revoked whether the element
  // played or was refused, and a refusal goes no further.
  element.play().then(release, release)
}

export function createPlayback({ state, diagnostics, arrivalAgeMs, onDeviceError }: PlaybackNeeds) {
  // One object for the whole life of the playback: speech and output keep this reference, so its
  // fields are changed in place and it is never replaced.
  const destination: Destination = { graph: null, prefersElements: false, switching: null }
  const sounds = createCallSounds({
    // Null means that nothing may sound, while an empty string is the system's default speaker.
    output: () => (state.outputBlocked ? null : state.outputDeviceId),
    playbackContext: () => (destination.prefersElements ? undefined : destination.graph?.context),
    switching: () => destination.switching,
  })
  const speech = createSpeech({
    state,
    destination,
    diagnostics,
    arrivalAgeMs,
    // The output is created below and itself needs the speech, so it is looked up only when a
    // routing fails. Passing its method directly here would read the constant before it is set.
    onRoutingFailed: (error): void => output.block(error),
  })
  const output = createOutput({
    state,
    destination,
    speech,
    diagnostics,
    onDeviceError,
    onOutputChanged: sounds.outputChanged,
  })
  let contextFailure: 'resume' | 'open' | '' = ''
  let stopWatchingDevices: (() => void) | undefined

  function fail(stage: typeof contextFailure, error: unknown): void {
    contextFailure = stage
    diagnostics.failed(stage, error)
  }

  // Safe to call without a graph, as the first opening does. Clearing the preference for elements
  // lets the next context be tried afresh.
  function closeGraph(): void {
    stopWatchingDevices?.()
    speech.chunks.renew()
    destination.graph?.close()
    destination.graph = null
    destination.prefersElements = false
  }

  function startGraph(): void {
    const graph = openGraph((level) => (state.outputLevel = level))
    const { context } = graph
    destination.graph = graph
    // A new gain node starts at 1, so the volume chosen earlier has to be carried over.
    graph.volume.gain.value = state.playbackVolume
    context.addEventListener('statechange', () => {
      // A context that was closed or replaced still reports its last change, which must not
      // disturb the sound of its successor.
      if (destination.graph !== graph) return
      diagnostics.mark('context')
      if (context.state === 'running') return
      if (speech.chunks.isSounding()) speech.chunks.degrade()
      // A clip that has begun in the graph goes on in a media element from the second it had
      // reached; one already in an element stays there.
      speech.clips.reroute()
    })
    // A refusal arrives after the opening has returned, so the catch around the start can't see
    // it.
    context.resume().catch((error: unknown) => fail('resume', error))
  }

  function open(): void {
    closeGraph()
    contextFailure = ''
    try {
      startGraph()
    } catch (error) {
      // The graph stays null when no context can be made, and clips then play through media
      // elements.
      fail('open', error)
    }
    stopWatchingDevices = watchOutputDevices(state, output.confirmOutputRemoved)
    // Comes after the start because a switch takes the context it moves from the destination. A
    // new context plays on the default output until then, and speech waits while the switch runs.
    output.reapply()
  }

  function release(): void {
    // Comes first, so that a switch whose routing fails after this is dropped without a report.
    output.cancel()
    speech.stop()
    speech.native.use(null)
    closeGraph()
  }

  const snapshot = (): PlaybackSnapshot => ({
    context: destination.graph?.context.state ?? 'unavailable',
    contextFailure,
    clockMs: Math.round((destination.graph?.context.currentTime ?? 0) * 1000),
    elementMs: Math.round((speech.clips.element()?.currentTime ?? 0) * 1000),
    volume: state.playbackVolume,
    enabled: state.soundEnabled,
    customOutput: state.outputDeviceId !== '',
    degraded: speech.chunks.isDegraded(),
    queued: speech.clips.queued(),
    nativeOutputActive: speech.native.isActive(),
    pending: state.peerSpeaking,
    hidden: document.hidden,
  })

  const controls = {
    stopPlayback: speech.stop,
    setSoundEnabled(isEnabled: boolean): void {
      state.soundEnabled = isEnabled
      // What was queued is lost, and speech that arrives while the sound is off isn't kept for
      // later.
      if (!isEnabled) speech.stop()
    },
    setPlaybackVolume(wanted: number): void {
      // NaN would pass through the limits below unchanged, and a gain refuses it with an
      // exception.
      if (!Number.isFinite(wanted)) return
      // Held between 0 and 1: 1.4 becomes 1 and -0.2 becomes 0. The state keeps it for clips and
      // graphs that start later.
      const volume = (state.playbackVolume = Math.min(1, Math.max(0, wanted)))
      const element = speech.clips.element()
      if (element) setVolume(element, volume)
      if (destination.graph) destination.graph.volume.gain.value = volume
      speech.native.setVolume(volume)
    },
    setOutputDevice: output.setOutputDevice,
    confirmOutputRemoved: output.confirmOutputRemoved,
    supportsOutputSelection,
    /** Must run within the gesture that creates or joins the call. */
    unlockPlayback(): void {
      sounds.unlock()
      if (!isAndroidApp()) playSilence()
    },
    setWaitingSound: sounds.waiting,
    playHangupSound: sounds.ended,
  }

  return {
    controls,
    sounds,
    snapshot,
    open,
    release,
    receive: speech.receive,
    stop: speech.stop,
    beginConnection: speech.beginConnection,
    endConnection: speech.endConnection,
    /** The shell can only play on the system's own route. */
    useNativeOutput: (native: MobileAudioCallOutput | null): void =>
      speech.native.use(state.outputDeviceId ? null : native),
  }
}

export type CallPlayback = ReturnType<typeof createPlayback>

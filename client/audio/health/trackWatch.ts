/*
 * Turns mute, unmute and ended events of captured media tracks into conflict state, diagnostics
 * and recovery. One watcher follows the three capture streams, attaches listeners to each new
 * audio track and stores a function that starts the track's grace period; another calls that
 * function for a microphone that was muted before any event could tell. Listeners outlive the
 * stream they were attached for, so they check relevance when they fire. A lasting mute raises a
 * conflict, an unmute recomputes the flag and may wake the audio context, and an end starts
 * recovery.
 */
import { watch } from 'vue'
import { describeMediaTrack, reportAudioDiagnostic } from '@/core/diagnostics'
import type { BuildAudioDiagnosticSnapshot } from '../devices/diagnosticSnapshot'
import type { AudioGraph } from '../graph/audioGraph'
import type { CapturePipeline } from '../graph/pipeline'
import type { CaptureState } from '../state'
import { dispatchAudioConflict } from './conflict'
import type { StreamRecovery } from './recovery'

const MUTE_GRACE_MS = 2000

export interface TrackWatchNeeds {
  graph: Pick<AudioGraph, 'attemptAudioContextRecovery'>
  pipeline: Pick<CapturePipeline, 'generation'>
  recovery: Pick<StreamRecovery, 'recoverAudioStream'>
  buildAudioDiagnosticSnapshot: BuildAudioDiagnosticSnapshot
}

/** Notices when the platform mutes or ends a track that is captured. A track is watched once. */
export function watchCaptureTracks(
  state: CaptureState,
  { graph, pipeline, recovery, buildAudioDiagnosticSnapshot }: TrackWatchNeeds,
): void {
  /** For each watched track what gives it a moment to be heard again. */
  const waits = new WeakMap<MediaStreamTrack, () => void>()
  // Remembers who raised a conflict, so that one track's unmute can't clear the flag while another
  // relevant track is still in conflict.
  const conflicted = new WeakSet<MediaStreamTrack>()

  /** The streams whose tracks matter now; handlers of replaced tracks stay and must do nothing. */
  const relevantTracks = (): MediaStreamTrack[] => {
    // A mixed source depends on its two input streams as well as on the active one. For other
    // source types a cached stream that isn't active is left out, and its events are ignored.
    const inputs =
      state.currentSourceType === 'mixed' ? [state.cachedMicrophoneStream, state.lastValidSystemStream] : []
    return [state.activeStream, ...inputs].flatMap((stream) => stream?.getTracks() ?? [])
  }
  const isRelevant = (track: MediaStreamTrack): boolean => relevantTracks().includes(track)

  function raiseConflict(track: MediaStreamTrack): void {
    conflicted.add(track)
    state.audioConflictByMuted = true
    dispatchAudioConflict()
  }

  function report(trackEvent: 'mute' | 'unmute' | 'ended', track: MediaStreamTrack): void {
    const name = { mute: 'media_track_muted', unmute: 'media_track_unmuted', ended: 'media_track_ended' }
    reportAudioDiagnostic(name[trackEvent], {
      phase: 'media_track_event',
      track_event: trackEvent,
      ...buildAudioDiagnosticSnapshot(state.currentMicrophoneId),
      ...describeMediaTrack(track, 'event_track'),
    })
  }

  /** Sound may be back while the graph still sleeps; a graph that can't be woken is a conflict too. */
  async function wakeGraph(track: MediaStreamTrack): Promise<void> {
    // Context and generation are noted before the await, so that a late answer about a replaced
    // capture raises no conflict against the new one.
    const context = state.audioContext
    const generation = pipeline.generation
    const isRecording = (): boolean => state.recordingState === 'RECORDING'
    const runs = (): boolean => context?.state === 'running'
    if (document.hidden || !isRecording() || state.isRecovering || !context || runs()) return

    // A rejected attempt counts as a failed one. Success alone isn't enough either: the context
    // must also be running afterwards.
    const recovered = await graph.attemptAudioContextRecovery().catch(() => false)
    const isSameCapture = state.audioContext === context && pipeline.generation === generation
    if ((!recovered || !runs()) && isRelevant(track) && isSameCapture && isRecording()) raiseConflict(track)
  }

  function watchTrack(track: MediaStreamTrack): () => void {
    let grace: ReturnType<typeof setTimeout> | undefined
    const clearGrace = (): void => {
      clearTimeout(grace)
      grace = undefined
    }
    const checkConflict = (): void => {
      clearGrace()
      if (isRelevant(track) && track.readyState === 'live' && track.muted) raiseConflict(track)
    }
    // A running timer is kept, so repeated calls don't prolong the grace period. It can start
    // afresh only after `clearGrace` has reset the handle.
    const wait = (): void => void (grace ??= setTimeout(checkConflict, MUTE_GRACE_MS))

    track.addEventListener('mute', () => {
      if (!isRelevant(track)) return
      console.warn('[AudioStream] input track muted')
      report('mute', track)
      // A hidden page gets no grace period; browsers may throttle its timers.
      if (document.hidden) checkConflict()
      else wait()
    })
    track.addEventListener('unmute', () => {
      // Timer and conflict mark are cleared before the relevance check, so a replaced track leaves
      // neither behind.
      clearGrace()
      conflicted.delete(track)
      if (!isRelevant(track)) return
      // With both inputs of a mix in conflict, the first unmute leaves the flag true, because the
      // other track is still in the set; the second one clears it.
      state.audioConflictByMuted = relevantTracks().some((other) => conflicted.has(other))
      console.info('[AudioStream] input track unmuted')
      report('unmute', track)
      void wakeGraph(track)
    })
    track.addEventListener('ended', () => {
      clearGrace()
      if (!isRelevant(track)) return
      console.error('[AudioStream] input track ended')
      report('ended', track)
      void recovery.recoverAudioStream('media_track_ended')
    })
    return wait
  }

  /** No event tells of a microphone that is muted already. Beside other sound the task can do without it. */
  watch([() => state.recordingState, () => state.activeStream], ([recording, stream]) => {
    if (recording !== 'RECORDING' || state.currentSourceType !== 'microphone') return
    // This watcher has Vue's default deferred flush, so the synchronous one below has already
    // stored the function for a newly assigned stream.
    for (const track of stream?.getAudioTracks() ?? []) if (track.muted) waits.get(track)?.()
  })

  // Synchronous flush attaches the listeners during the assignment of a stream, and `immediate`
  // covers streams that are open already.
  watch(
    [() => state.activeStream, () => state.cachedMicrophoneStream, () => state.lastValidSystemStream],
    (streams) => {
      for (const track of streams.flatMap((stream) => stream?.getAudioTracks() ?? [])) {
        // Streams can share a track, and a stream can come back; without this check its listeners
        // would be added twice.
        if (!waits.has(track)) waits.set(track, watchTrack(track))
      }
    },
    { flush: 'sync', immediate: true },
  )
}

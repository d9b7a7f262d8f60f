/**
 * The onboarding trial on macOS starts with system sound alone, and there the first frame sometimes
 * never comes. The watch then resumes the graph and rebuilds the capture node once, within five
 * seconds, and reports each step.
 */
import { desktopApi } from '@/core/platform'
import type { FirstFrameReport, FirstFrameWatch } from '../members'
import type { CaptureState } from '../state'
import { isLiveStream } from '../streams'
import { isStalled, type AudioGraph } from './audioGraph'
import type { CapturePipeline } from './pipeline'

const FIRST_FRAME_MS = 1500
const RESUME_LIMIT_MS = 1000
/**
 * Time for the old node to deliver once the graph is awake, before it is replaced.
 */
const AFTER_RESUME_MS = 1200
/**
 * With the longest waits the rebuild starts near 1500 + 1000 + 1200 = 3700 ms, which leaves about
 * 1300 ms to build the node.
 */
const WHOLE_LIMIT_MS = 5000

type FirstFrameGraph = Pick<AudioGraph, 'resumeAudioContext'>
type FirstFramePipeline = Pick<
  CapturePipeline,
  'generation' | 'hasNode' | 'createDeliveringCaptureNode' | 'installCaptureNode'
>

export function createFirstFrameWatch(
  state: CaptureState,
  graph: FirstFrameGraph,
  pipeline: FirstFramePipeline,
) {
  return function watchOnboardingFirstFrame(
    signal: AbortSignal,
    isStillWanted: () => boolean,
    report: (report: FirstFrameReport) => void,
  ): FirstFrameWatch | undefined {
    const stream = state.activeStream
    const applies =
      desktopApi()?.platform === 'darwin' &&
      state.currentSystemAudioSourceType === 'desktop-desktop-excluding-self' &&
      state.currentSourceType === 'system'
    // Returns undefined where the watch does not apply, so callers must expect no handle. Nothing
    // has been armed or reported by then.
    if (!stream || !applies || signal.aborted) return undefined

    const armedAt = performance.now()
    const timers = new Set<ReturnType<typeof setTimeout>>()
    let stopped = false

    // Every ending comes through here. It clears the step timers as well as the limits, and takes
    // the abort listener away, so an abort after the end reports nothing. Calling it twice does no
    // harm.
    function stop(): void {
      stopped = true
      for (const timer of timers) clearTimeout(timer)
      timers.clear()
      signal.removeEventListener('abort', cancel)
    }

    function cancel(): void {
      report({ stage: 'recovery_cancelled', reason: 'cancelled' })
      stop()
    }

    // Registers the timer so that stop() can reach it, and returns a function that cancels this
    // one alone. A timer that fires leaves the set before its step runs.
    function after(ms: number, step: () => void): () => void {
      const timer = setTimeout(() => {
        timers.delete(timer)
        step()
      }, ms)
      timers.add(timer)
      return () => {
        clearTimeout(timer)
        timers.delete(timer)
      }
    }

    // A limit can't interrupt the awaited work. It reports the timeout and stops the watch, and
    // the pending step finds that out through isValid() when its await returns.
    const limit = (stage: string, ms: number): (() => void) =>
      after(ms, () => {
        report({ stage, reason: 'timeout' })
        stop()
      })

    // Asked again after each wait, because the user may have changed the source, switched the
    // microphone on or ended the task meanwhile. The stream must be the very one the watch was
    // armed with. At exactly 5000 ms it is already too late.
    const isValid = (): boolean =>
      !stopped &&
      !signal.aborted &&
      isStillWanted() &&
      state.activeStream === stream &&
      stream.active &&
      state.currentSourceType === 'system' &&
      state.systemEnabled &&
      !state.microphoneEnabled &&
      !state.isSwitchingAudioSource &&
      !state.isAudioStreamRecovering &&
      state.deviceState === 'READY' &&
      performance.now() - armedAt < WHOLE_LIMIT_MS

    function reportStream(stage: string): void {
      const tracks = stream!.getAudioTracks()
      report({
        stage,
        reason: state.audioContext?.state ?? 'missing',
        active: stream!.active ? 1 : 0,
        tracks: tracks.length,
        live: tracks.filter((track) => track.readyState === 'live').length,
        muted: tracks.filter((track) => track.muted).length,
        enabled: tracks.filter((track) => track.enabled).length,
        sequence: pipeline.generation,
      })
    }

    async function handleMissingFrame(): Promise<void> {
      if (!isValid()) return stop()
      reportStream('first_pcm_timeout')
      const context = state.audioContext
      // Remembered so that a node disposed or replaced elsewhere in the meantime shows as a
      // changed number, and the watch then leaves the newer node alone.
      const generation = pipeline.generation
      // Without a context, a running recording and a node there is nothing to repair yet. The
      // watch reports this as pending and ends instead of trying later.
      if (!context || state.recordingState !== 'RECORDING' || !pipeline.hasNode) {
        report({ stage: 'context_resume', reason: 'pending' })
        return stop()
      }
      const canContinue = (): boolean =>
        isValid() &&
        state.audioContext === context &&
        context.state !== 'closed' &&
        pipeline.generation === generation &&
        state.recordingState === 'RECORDING' &&
        isLiveStream(stream)
      if (!canContinue()) return stop()

      // A graph that is awake but silent skips the resume and its waiting time, and gets its new
      // node at once.
      if (!isStalled(context)) return await rebuild(context, generation, canContinue)

      report({ stage: 'context_resume', reason: context.state })
      const clearLimit = limit('context_resume', RESUME_LIMIT_MS)
      const resumed = await graph.resumeAudioContext(context)
      // If the limit fired first, stop() has been called, so a late resume result ends here
      // without a second report.
      if (!canContinue()) return stop()
      clearLimit()
      report({ stage: 'context_resume', reason: resumed ? context.state : 'failed' })
      if (!resumed || isStalled(context)) return stop()
      // Waking may be enough for the old node to deliver. The caller can stop the watch during
      // this pause, and then no rebuild happens.
      after(AFTER_RESUME_MS, () => void rebuild(context, generation, canContinue))
    }

    async function rebuild(
      context: AudioContext,
      generation: number,
      canContinue: () => boolean,
    ): Promise<void> {
      if (!canContinue() || context.state !== 'running') return stop()
      report({ stage: 'pipeline_rebuild', reason: 'pending' })
      // Only the rest of the five seconds is granted: a rebuild that starts 2700 ms after arming
      // has 2300 ms left.
      limit('pipeline_rebuild', Math.max(0, armedAt + WHOLE_LIMIT_MS - performance.now()))
      let installed = false
      // Installing disposes the old node, which raises the generation by one, say from 3 to 4. The
      // new node's frames therefore count only at 4, and only once it is installed. Any later
      // replacement or disposal makes the number 5 and silences it.
      const isCurrent = (): boolean => installed && !signal.aborted && pipeline.generation === generation + 1
      try {
        const node = await pipeline.createDeliveringCaptureNode(context, stream!, isCurrent)
        // Creation took time, so the conditions are checked once more. A node that is no longer
        // wanted was never handed to the pipeline, and has to be disposed here.
        if (canContinue() && context.state === 'running') {
          pipeline.installCaptureNode(node)
          installed = true
          report({ stage: 'pipeline_rebuild', reason: 'ok' })
        } else {
          node.dispose()
        }
      } catch (error) {
        console.warn('[AudioStream] capture node was not rebuilt:', error)
        // After a timeout or a cancellation the ending has been reported already, so a late
        // failure is only logged.
        if (canContinue()) report({ stage: 'pipeline_rebuild', reason: 'failed' })
      } finally {
        stop()
      }
    }

    reportStream('capture_start')
    signal.addEventListener('abort', cancel, { once: true })
    // Armed last, after the checks and the first report. The callback runs detached, as nobody
    // awaits the repair.
    after(FIRST_FRAME_MS, () => void handleMissingFrame())

    return {
      stop,
      connected() {
        if (isValid()) reportStream('pipeline_created')
      },
    }
  }
}

/*
 * Puts a captured stream in the place of the native system sound and hands a running recording
 * over to it. The returned function writes the new source into the shared state and sets up the
 * meters before it moves the recording, so `activeStream` already holds this stream if the move
 * fails. When no stream can be had, the state stays as it was.
 */
import { detectSystemAudioSourceType } from '../desktop/systemAudioSource'
import type { AudioGraph } from '../graph/audioGraph'
import type { CapturePipeline } from '../graph/pipeline'
import type { LevelMeters } from '../levels/meters'
import type { CaptureState } from '../state'
import type { SystemAudioSource } from './systemStream'

export interface WindowsFallbackNeeds {
  graph: Pick<AudioGraph, 'getOrCreateAudioContext'>
  meters: Pick<LevelMeters, 'setupCombinedLevelAnalyser'>
  pipeline: Pick<CapturePipeline, 'moveRecordingTo'>
  system: Pick<SystemAudioSource, 'acquireOutsideSwitch'>
}

/** The Windows helper died: system sound goes on by way of a stream. */
export function createWindowsFallback(state: CaptureState, needs: WindowsFallbackNeeds) {
  return async function replaceSystemSource(): Promise<void> {
    const stream = await needs.system.acquireOutsideSwitch()
    if (!stream) return
    const context = needs.graph.getOrCreateAudioContext(stream)
    state.activeStream = stream
    state.currentSystemAudioSourceType = detectSystemAudioSourceType(stream, true)
    state.currentActualDeviceName = stream.getAudioTracks()[0]?.label || 'Windows System Audio'
    needs.meters.setupCombinedLevelAnalyser(context, stream)
    state.deviceState = 'READY'
    // A paused recording ends here too: the source is READY, and nothing is moved.
    if (state.recordingState !== 'RECORDING') return
    try {
      await needs.pipeline.moveRecordingTo(context, stream)
    } catch (error) {
      // Lets the health check open the sources again, unless a switch has replaced them already.
      if (state.activeStream === stream) state.deviceState = 'ERROR'
      // The caller gets the error even when a newer stream has kept the state from turning to
      // ERROR.
      throw error
    }
  }
}

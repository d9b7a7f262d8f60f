import { detectSystemAudioSourceType } from '../desktop/systemAudioSource'
import type { AudioGraph } from '../graph/audioGraph'
import type { CapturePipeline } from '../graph/pipeline'
import type { StreamRecovery } from '../health/recovery'
import type { TrackWatch } from '../health/trackWatch'
import type { LevelMeters } from '../levels/meters'
import type { CaptureState } from '../state'
import type { SystemAudioSource } from './systemStream'

export interface WindowsFallbackNeeds {
  graph: Pick<AudioGraph, 'getOrCreateAudioContext'>
  meters: Pick<LevelMeters, 'setupCombinedLevelAnalyser'>
  pipeline: Pick<CapturePipeline, 'moveRecordingTo'>
  recovery: Pick<StreamRecovery, 'startHealthCheck'>
  system: Pick<SystemAudioSource, 'acquireOutsideSwitch'>
  tracks: TrackWatch
}

/** The Windows helper died: system sound goes on by way of a stream. */
export function createWindowsFallback(state: CaptureState, needs: WindowsFallbackNeeds) {
  const isRecording = (): boolean => state.recordingState === 'RECORDING'

  return async function replaceSystemSource(): Promise<void> {
    const stream = await needs.system.acquireOutsideSwitch()
    if (!stream) return
    const context = needs.graph.getOrCreateAudioContext(stream)
    state.activeStream = stream
    state.currentSystemAudioSourceType = detectSystemAudioSourceType(stream, true)
    state.currentActualDeviceName = stream.getAudioTracks()[0]?.label || 'Windows System Audio'
    needs.tracks.watchCaptureTracks(stream)
    needs.meters.setupCombinedLevelAnalyser(context, stream)
    state.deviceState = 'READY'
    if (!isRecording()) return
    try {
      await needs.pipeline.moveRecordingTo(context, stream)
    } catch (error) {
      // Lets the health check open the sources again, unless a switch has replaced them already.
      if (state.activeStream === stream) state.deviceState = 'ERROR'
      throw error
    } finally {
      if (isRecording()) needs.recovery.startHealthCheck()
    }
  }
}

/*
 * Builds the parts that turn an open stream into frames and levels, and joins them over one
 * capture state. The graph and the Windows sample queue come first, because the other parts must
 * share these same instances: samples pushed into another queue would never reach the pipeline's
 * mix.
 */
import type { Foundation } from '../foundation'
import { createSystemAudioDetection } from '../levels/detection'
import { createLevelMeters } from '../levels/meters'
import { createVolumeHistory } from '../levels/volumeHistory'
import type { CaptureState } from '../state'
import { createAudioGraph } from './audioGraph'
import { createCapturePipeline } from './pipeline'
import { createWindowsSystemPcmFifo } from './windowsMix'

export type Sound = ReturnType<typeof createSound>

/** From an open stream to frames and levels. */
export function createSound(state: CaptureState, foundation: Foundation) {
  const graph = createAudioGraph(state)
  const windowsPcm = createWindowsSystemPcmFifo()
  const history = createVolumeHistory()
  // Reads the state at each call, so a diagnostic shows the volumes of that moment.
  const describeVolumes = (): Record<string, number | null> =>
    history.buildVolumeDiagnostics({
      combined: state.volume,
      microphone: state.microphoneVolume,
      system: state.systemVolume,
    })
  return {
    graph,
    windowsPcm,
    history,
    describeVolumes,
    pipeline: createCapturePipeline(state, graph, windowsPcm),
    meters: createLevelMeters(state, history),
    detection: createSystemAudioDetection(state, { ...foundation, graph, describeVolumes }),
  }
}

/** The playback's audio context: everything that it plays passes one volume and one meter. */
import { CALL_SPEECH_SAMPLE_RATE } from '@shared/service/callSocket'
import { closeContext, startLevelMeter } from '../audioContext'

export interface PlaybackGraph {
  readonly context: AudioContext
  /** Speech is connected to this. */
  readonly volume: GainNode
  close(): void
}

/** Where speech goes just now. The output choice writes it, the players read it. */
export interface Destination {
  graph: PlaybackGraph | null
  /** The context can't reach the chosen device, so media elements carry the speech. */
  prefersElements: boolean
  /** Resolves when the switch of the output that is under way has ended. */
  switching: Promise<void> | null
}

/** At the rate of streamed speech, so that the platform resamples the whole stream, and well. */
export function openGraph(onLevel: (level: number) => void): PlaybackGraph {
  const context = new AudioContext({ sampleRate: CALL_SPEECH_SAMPLE_RATE })
  const volume = context.createGain()
  const meter = startLevelMeter(context, onLevel)
  volume.connect(context.destination)
  volume.connect(meter.input)
  return {
    context,
    volume,
    close() {
      meter.stop()
      closeContext(context)
    },
  }
}

/** The graph, if speech may go through it now. */
export function usableGraph({ graph, prefersElements, switching }: Destination): PlaybackGraph | null {
  return graph && graph.context.state !== 'closed' && !prefersElements && !switching ? graph : null
}

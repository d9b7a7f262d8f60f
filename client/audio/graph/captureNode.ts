import { floatToInt16Pcm } from '../pcm/samples'
import { ensureRealtimePcmCaptureWorklet } from '../pcm/worklet'
import {
  PROCESSOR_NAME,
  REALTIME_PCM_FRAME_SAMPLES,
  isRealtimePcmWorkletMessage,
} from '../pcm/workletMessages'
import { workletOwnerPort } from '../ports'
import type {
  AudioFrameListener,
  AudioFrameMeta,
  CaptureErrorListener,
  RealtimePcmCaptureMode,
} from '../types'

/** Cuts a stream into frames until it is disposed. */
export interface PcmCaptureNode {
  dispose(): void
}

export interface LegacyPcmCaptureOptions {
  context: AudioContext
  stream: MediaStream
  onPcm: AudioFrameListener
}

export interface RealtimePcmCaptureOptions extends LegacyPcmCaptureOptions {
  mode: RealtimePcmCaptureMode
  onProcessorError?: CaptureErrorListener
  /** The page must see every frame, so no one else may take the port. */
  keepPort?: boolean
}

/** Main-thread capture. Needs nothing but an audio graph. */
export function createLegacyPcmCaptureNode({
  context,
  stream,
  onPcm,
}: LegacyPcmCaptureOptions): PcmCaptureNode {
  const source = context.createMediaStreamSource(stream)
  const processor = context.createScriptProcessor(REALTIME_PCM_FRAME_SAMPLES, 1, 1)
  const silence = createSilence(context)
  let captureSequence = 0

  processor.onaudioprocess = ({ inputBuffer, playbackTime }) => {
    captureSequence += 1
    onPcm(floatToInt16Pcm(inputBuffer.getChannelData(0)), {
      ...describeFrame(context, 'legacy'),
      captureSequence,
      captureAudioTimeMs: Number.isFinite(playbackTime) ? playbackTime * 1000 : null,
    })
  }
  source.connect(processor).connect(silence).connect(context.destination)

  return {
    dispose() {
      processor.onaudioprocess = null
      disconnect(source, processor, silence)
    },
  }
}

/** The capture node for a mode. `stable_v1` cuts the frames on the audio thread. */
export async function createRealtimePcmCaptureNode(
  options: RealtimePcmCaptureOptions,
): Promise<PcmCaptureNode> {
  const { context, stream, mode, onPcm, onProcessorError, keepPort = false } = options
  if (mode !== 'stable_v1') return createLegacyPcmCaptureNode(options)

  await ensureRealtimePcmCaptureWorklet(context)
  const source = context.createMediaStreamSource(stream)
  const processor = new AudioWorkletNode(context, PROCESSOR_NAME, {
    numberOfInputs: 1,
    numberOfOutputs: 1,
    outputChannelCount: [1],
    channelCount: 1,
    channelCountMode: 'explicit',
    channelInterpretation: 'speakers',
    processorOptions: { outputFrameSamples: REALTIME_PCM_FRAME_SAMPLES },
  })
  const silence = createSilence(context)
  const { port } = processor
  const portId = keepPort ? null : workletOwnerPort.attachAudioWorkletPort(port)

  if (portId === null) {
    port.onmessage = ({ data }: MessageEvent<unknown>) => {
      if (!isRealtimePcmWorkletMessage(data)) return
      onPcm(new Int16Array(data.pcm), {
        ...describeFrame(context, 'stable_v1'),
        captureSequence: data.sequence,
        captureAudioTimeMs: data.captureAudioTimeMs,
      })
    }
  }
  processor.onprocessorerror = () => onProcessorError?.(new Error('Realtime audio processor failed'))

  let disposed = false
  const dispose = (): void => {
    if (disposed) return
    disposed = true
    if (portId === null) {
      port.postMessage({ type: 'stop' })
      port.onmessage = null
      port.close()
    } else {
      workletOwnerPort.detachAudioWorkletPort(portId)
    }
    processor.onprocessorerror = null
    disconnect(source, processor, silence)
  }

  try {
    source.connect(processor).connect(silence).connect(context.destination)
  } catch (error) {
    dispose()
    throw error
  }
  return { dispose }
}

/** A node is rendered only when it leads to the output; this path leads there unheard. */
function createSilence(context: AudioContext): GainNode {
  const gain = context.createGain()
  gain.gain.value = 0
  return gain
}

function disconnect(...nodes: AudioNode[]): void {
  for (const node of nodes) node.disconnect()
}

function describeFrame(
  context: AudioContext,
  captureMode: RealtimePcmCaptureMode,
): Pick<AudioFrameMeta, 'source' | 'captureMode' | 'callbackAtMs' | 'audioContextState'> {
  return {
    source: 'web_audio',
    captureMode,
    callbackAtMs: performance.now(),
    audioContextState: context.state,
  }
}

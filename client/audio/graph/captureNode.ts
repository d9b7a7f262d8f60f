/*
 * Turns a media stream into numbered 16-bit PCM frames, either on the main thread with a script
 * processor or on the audio thread with a worklet. The realtime factory picks the worklet when
 * mode and sample rate allow and otherwise falls back to the main-thread node. Both take the
 * stream's shared source, run through a muted gain to the output and hand back a dispose that cuts
 * just their own branch.
 */
import { createRateConverter, type RateConverter } from '../pcm/rateConversion'
import { floatToInt16Pcm, PCM_SAMPLE_RATE } from '../pcm/samples'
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
import { sourceOf } from './captureContext'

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

/** Fewer, longer blocks ask less of a busy page. */
const CONVERTED_BLOCK_SAMPLES = 4096
/** Together they let speech pass and end below half the pipeline's rate. */
const LOW_PASS_HZ = 7000
/**
 * Q of a lowpass filter is its gain in decibels at the cutoff. The four run in series, so the
 * gains add up: -5.85 - 4.42 - 0.92 + 8.17 = -3.02 dB at 7000 Hz, with a steep fall above.
 */
const LOW_PASS_PEAKS_DB = [-5.85, -4.42, -0.92, 8.17]

/** Main-thread capture. Needs nothing but an audio graph, of whatever rate. */
export function createLegacyPcmCaptureNode({
  context,
  stream,
  onPcm,
}: LegacyPcmCaptureOptions): PcmCaptureNode {
  const isConverted = context.sampleRate !== PCM_SAMPLE_RATE
  const source = sourceOf(context, stream)
  const filters = isConverted ? createLowPass(context) : []
  const blockSamples = isConverted ? CONVERTED_BLOCK_SAMPLES : REALTIME_PCM_FRAME_SAMPLES
  const processor = context.createScriptProcessor(blockSamples, 1, 1)
  const silence = createSilence(context)
  const convert = isConverted
    ? createRateConverter(context.sampleRate, REALTIME_PCM_FRAME_SAMPLES)
    : passFrame
  // Counts frames, not blocks, and the first frame is 1. Frames converted from the same block
  // share its playback time.
  let captureSequence = 0

  processor.onaudioprocess = ({ inputBuffer, playbackTime }) => {
    convert(inputBuffer.getChannelData(0), (samples) => {
      captureSequence += 1
      onPcm(floatToInt16Pcm(samples), {
        ...describeFrame(context, 'legacy'),
        captureSequence,
        captureAudioTimeMs: Number.isFinite(playbackTime) ? playbackTime * 1000 : null,
      })
    })
  }
  const nodes = [source, ...filters, processor, silence, context.destination]
  // connect returns the node it was given, so the reduce links the list in order.
  nodes.reduce((from, to) => from.connect(to))

  return {
    dispose() {
      processor.onaudioprocess = null
      // The source also feeds other listeners, so only the link to our first node goes: a filter
      // when converting, otherwise the processor.
      source.disconnect(nodes[1]!)
      disconnect(...filters, processor, silence)
    },
  }
}

/** At the pipeline's rate a block is a frame. */
const passFrame: RateConverter = (block, takeFrame) => takeFrame(block)

const createLowPass = (context: AudioContext): AudioNode[] =>
  LOW_PASS_PEAKS_DB.map((Q) => new BiquadFilterNode(context, { type: 'lowpass', frequency: LOW_PASS_HZ, Q }))

/** The capture node for a mode. `stable_v1` cuts the frames on the audio thread, which converts no rates. */
export async function createRealtimePcmCaptureNode(
  options: RealtimePcmCaptureOptions,
): Promise<PcmCaptureNode> {
  const { context, stream, mode, onPcm, onProcessorError, keepPort = false } = options
  // The fallback marks its frames 'legacy', whatever mode was asked for.
  if (mode !== 'stable_v1' || context.sampleRate !== PCM_SAMPLE_RATE) {
    return createLegacyPcmCaptureNode(options)
  }

  // The processor name must be registered in this context first, or the node's constructor throws.
  await ensureRealtimePcmCaptureWorklet(context)
  const source = sourceOf(context, stream)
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
  // Null means that this page reads the port itself; otherwise the port's owner has it and onPcm
  // is not called from here.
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
    // A second call does nothing, since disconnecting a link that is already gone would throw.
    if (disposed) return
    disposed = true
    if (portId === null) {
      // Has to come before close, after which the port sends nothing.
      port.postMessage({ type: 'stop' })
      port.onmessage = null
      port.close()
    } else {
      workletOwnerPort.detachAudioWorkletPort(portId)
    }
    processor.onprocessorerror = null
    source.disconnect(processor)
    disconnect(processor, silence)
  }

  // Connected last, once the handlers are in place. On failure the caller gets no node to dispose,
  // so the port and handlers are released here.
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

/**
 * Drops all outputs of each node, so it is meant for nodes made here and not for the shared
 * source.
 */
function disconnect(...nodes: AudioNode[]): void {
  for (const node of nodes) node.disconnect()
}

/**
 * The time is when the page handles the frame, not when the sound was captured; captureAudioTimeMs
 * carries that separately.
 */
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

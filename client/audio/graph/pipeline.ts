import { keyedError } from '../failures'
import { isWindowsNativeMixActive, type CaptureState } from '../state'
import type { AudioFrameListener, AudioFrameMeta, AudioFrameSource, CaptureErrorListener } from '../types'
import type { AudioGraph } from './audioGraph'
import { createRealtimePcmCaptureNode, type PcmCaptureNode } from './captureNode'
import type { WindowsSystemPcmFifo } from './windowsMix'

/** Who hears of captured frames. One of each, replaced by the next. */
export interface FrameListeners {
  data: AudioFrameListener | null
  observation: AudioFrameListener | null
  error: CaptureErrorListener | null
}

/** Turns the active stream into frames for the one consumer of the moment. */
export interface CapturePipeline {
  readonly listeners: FrameListeners
  /** Counts disposals and replacements; frames of an older node are dropped. */
  readonly generation: number
  readonly hasNode: boolean
  buildCapturePipeline(context: AudioContext, stream: MediaStream, signal?: AbortSignal): Promise<void>
  /** The running recording goes on with this stream. It may end meanwhile; then nothing is left behind. */
  moveRecordingTo(context: AudioContext, stream: MediaStream, signal?: AbortSignal): Promise<void>
  disposeCaptureNode(): void
  createDeliveringCaptureNode(
    context: AudioContext,
    stream: MediaStream,
    isCurrent: () => boolean,
  ): Promise<PcmCaptureNode>
  /** Puts a node that was built outside in the place of the current one. */
  installCaptureNode(node: PcmCaptureNode): void
  buildNativeFrameMeta(source: AudioFrameSource): AudioFrameMeta
  /** A frame that a native source of the desktop shell produced. */
  deliverNative(frame: Int16Array, meta: AudioFrameMeta, observeOnly?: boolean): void
  /** Frames would reach someone now. */
  isDelivering(): boolean
}

export function createCapturePipeline(
  state: CaptureState,
  graph: Pick<AudioGraph, 'ensureAudioContextRunning'>,
  windowsPcm: WindowsSystemPcmFifo,
): CapturePipeline {
  const listeners: FrameListeners = { data: null, observation: null, error: null }
  const nativeSequences: Partial<Record<AudioFrameSource, number>> = {}
  let node: PcmCaptureNode | null = null
  let generation = 0

  const isDelivering = (): boolean => listeners.data !== null && state.recordingState === 'RECORDING'

  function deliver(frame: Int16Array, meta: AudioFrameMeta): void {
    listeners.observation?.(frame, meta)
    if (isWindowsNativeMixActive(state)) {
      listeners.data?.(windowsPcm.mix(frame), { ...meta, source: 'web_audio_mixed_windows_system' })
    } else {
      listeners.data?.(frame, meta)
    }
  }

  function createDeliveringCaptureNode(
    context: AudioContext,
    stream: MediaStream,
    isCurrent: () => boolean,
  ): Promise<PcmCaptureNode> {
    return createRealtimePcmCaptureNode({
      context,
      stream,
      mode: state.captureMode,
      // The Windows sound is added here on the page, so the frames have to come by.
      keepPort: isWindowsNativeMixActive(state),
      onPcm(frame, meta) {
        if (isCurrent() && isDelivering()) deliver(frame, meta)
      },
      onProcessorError(error) {
        if (!isCurrent()) return
        console.error('[AudioStream] capture processor failed:', error)
        listeners.error?.(error)
      },
    })
  }

  function disposeCaptureNode(): void {
    generation += 1
    if (!node) return
    node.dispose()
    node = null
    console.info('[AudioStream] capture node released')
  }

  async function buildCapturePipeline(
    context: AudioContext,
    stream: MediaStream,
    signal?: AbortSignal,
  ): Promise<void> {
    await graph.ensureAudioContextRunning(context)
    if (signal?.aborted) return
    disposeCaptureNode()
    const own = generation
    const isCurrent = (): boolean => generation === own
    const built = await createDeliveringCaptureNode(context, stream, isCurrent)
    if (signal?.aborted || !isCurrent()) {
      built.dispose()
      if (signal?.aborted) return
      throw keyedError('transRecord.audioInitFailed', 'capture node superseded')
    }
    node = built
    console.info('[AudioStream] capturing:', state.captureMode)
  }

  async function moveRecordingTo(
    context: AudioContext,
    stream: MediaStream,
    signal?: AbortSignal,
  ): Promise<void> {
    try {
      await buildCapturePipeline(context, stream, signal)
      if (state.recordingState === 'IDLE') disposeCaptureNode()
    } catch (error) {
      // Recording ended meanwhile, and took the half-built node with it.
      if (state.recordingState === 'RECORDING') throw error
    }
  }

  return {
    listeners,
    get generation() {
      return generation
    },
    get hasNode() {
      return node !== null
    },
    buildCapturePipeline,
    moveRecordingTo,
    disposeCaptureNode,
    createDeliveringCaptureNode,
    installCaptureNode(built) {
      disposeCaptureNode()
      node = built
    },
    buildNativeFrameMeta(source) {
      const captureSequence = (nativeSequences[source] ?? 0) + 1
      nativeSequences[source] = captureSequence
      return {
        source,
        captureMode: state.captureMode,
        captureSequence,
        captureAudioTimeMs: null,
        callbackAtMs: performance.now(),
        audioContextState: state.audioContext?.state ?? null,
      }
    },
    deliverNative(frame, meta, observeOnly = false) {
      listeners.observation?.(frame, meta)
      if (!observeOnly) listeners.data?.(frame, meta)
    },
    isDelivering,
  }
}

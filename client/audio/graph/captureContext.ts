import { nameOf } from '../failures'
import { PCM_SAMPLE_RATE } from '../pcm/samples'

/** The output is not in the platform's types yet. */
type CaptureContextOptions = AudioContextOptions & { sinkId?: { type: 'none' } }

/**
 * An audio graph that takes this stream. It runs at the pipeline's rate; where the browser connects no
 * stream of another rate to such a graph it runs at the device's, and the capture node converts.
 */
export function createCaptureContext(stream: MediaStream, options: CaptureContextOptions = {}): AudioContext {
  const context = new AudioContext({ ...options, sampleRate: PCM_SAMPLE_RATE })
  if (takesStream(context, stream)) return context
  context.close().catch((error: unknown) => console.warn('[AudioContext] did not close:', error))
  return new AudioContext(options)
}

const sources = new WeakMap<MediaStream, MediaStreamAudioSourceNode>()

/**
 * One source for all who listen to a stream in this graph; each disconnects only themselves. Safari keeps all
 * that a source hears while nothing reads it, for as long as the stream lives, so an analyser always does.
 */
export function sourceOf(context: AudioContext, stream: MediaStream): MediaStreamAudioSourceNode {
  const known = sources.get(stream)
  if (known?.context === context) return known
  const source = context.createMediaStreamSource(stream)
  source.connect(context.createAnalyser())
  sources.set(stream, source)
  return source
}

function takesStream(context: AudioContext, stream: MediaStream): boolean {
  try {
    sourceOf(context, stream)
    return true
  } catch (error) {
    // Any other fault is the stream's own, and whoever connects it will hear of it.
    return nameOf(error) !== 'NotSupportedError'
  }
}

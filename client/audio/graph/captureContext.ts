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

function takesStream(context: AudioContext, stream: MediaStream): boolean {
  try {
    context.createMediaStreamSource(stream)
    return true
  } catch (error) {
    // Any other fault is the stream's own, and whoever connects it will hear of it.
    return nameOf(error) !== 'NotSupportedError'
  }
}

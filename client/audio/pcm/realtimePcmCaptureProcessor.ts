/**
 * Runs on the audio rendering thread. Loaded as a script of its own, so it imports nothing: whatever
 * it shared with the page would become a second file that the audio thread has to fetch.
 */
declare abstract class AudioWorkletProcessor {
  readonly port: MessagePort
}
/**
 * The audio clock in seconds.
 */
declare const currentTime: number
declare function registerProcessor(
  name: string,
  processor: new (options?: AudioWorkletNodeOptions) => AudioWorkletProcessor,
): void

/**
 * Must stay equal to the constant of the same name in workletMessages.ts, or nodes made by that
 * name find no processor.
 */
const PROCESSOR_NAME = 'rovuze-realtime-pcm-capture'
const DEFAULT_OUTPUT_FRAME_SAMPLES = 2048
const MIN_OUTPUT_FRAME_SAMPLES = 128
const MAX_OUTPUT_FRAME_SAMPLES = 16_384

/**
 * Drops the fraction, then clamps to 128 to 16384: 2048.7 gives 2048 and 100 gives 128. A missing
 * option becomes NaN and takes the default.
 */
export function normalizeOutputFrameSamples(value: unknown): number {
  const samples = Number(value)
  if (!Number.isFinite(samples)) return DEFAULT_OUTPUT_FRAME_SAMPLES
  return Math.min(MAX_OUTPUT_FRAME_SAMPLES, Math.max(MIN_OUTPUT_FRAME_SAMPLES, Math.floor(samples)))
}

/** Cuts its mono input into frames of 16-bit samples and posts each on its port. */
export class RealtimePcmCaptureProcessor extends AudioWorkletProcessor {
  private readonly outputFrameSamples: number
  private readonly pendingSamples: Float32Array
  private pendingLength = 0
  private sequence = 0
  private active = true

  constructor(options?: AudioWorkletNodeOptions) {
    super()
    this.outputFrameSamples = normalizeOutputFrameSamples(options?.processorOptions?.outputFrameSamples)
    this.pendingSamples = new Float32Array(this.outputFrameSamples)
    // A stop discards the unfinished frame; what has been collected so far is not posted.
    this.port.onmessage = ({ data }: MessageEvent<{ type?: unknown } | null>) => {
      if (data?.type !== 'stop') return
      this.active = false
      this.pendingLength = 0
    }
  }

  process(inputs: Float32Array[][], outputs: Float32Array[][]): boolean {
    // The input is never passed on, so a node connected to the speakers stays silent.
    for (const output of outputs) for (const channel of output) channel.fill(0)
    // False tells the browser that the processor is done and may be released.
    if (!this.active) return false

    const input = inputs[0]?.[0]
    // An input with nothing connected has no channels. True keeps the processor alive until sound
    // arrives.
    if (!input?.length) return true

    let taken = 0
    while (taken < input.length) {
      // Takes what still fits the frame. With frames of 200 and 128 pending, a block of 128 is
      // split into 72 and 56.
      const count = Math.min(input.length - taken, this.outputFrameSamples - this.pendingLength)
      // A block that fits whole is copied directly, which spares the audio thread a new view
      // object.
      const whole = taken === 0 && count === input.length
      this.pendingSamples.set(whole ? input : input.subarray(taken, taken + count), this.pendingLength)
      taken += count
      this.pendingLength += count
      if (this.pendingLength === this.outputFrameSamples) this.emitPendingFrame()
    }
    return true
  }

  emitPendingFrame(): void {
    // A new array for each frame, because its buffer is transferred with the message and can't be
    // used here afterwards.
    const pcm = new Int16Array(this.outputFrameSamples)
    for (let i = 0; i < pcm.length; i++) {
      // Without the clamp a sample beyond full scale would wrap around in 16 bits and turn into a
      // loud click.
      const sample = Math.max(-1, Math.min(1, this.pendingSamples[i]!))
      pcm[i] = sample < 0 ? sample * 32_768 : sample * 32_767
    }
    // Counts from 1; the readers' check refuses a sequence of 0.
    this.sequence += 1
    this.port.postMessage(
      {
        type: 'pcm',
        sequence: this.sequence,
        captureAudioTimeMs: currentTime * 1000,
        pcm: pcm.buffer,
      },
      [pcm.buffer],
    )
    this.pendingLength = 0
  }
}

registerProcessor(PROCESSOR_NAME, RealtimePcmCaptureProcessor)

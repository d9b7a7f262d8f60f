/** Both processors of the measurement, for the audio thread. Imports nothing, like every worklet. */
declare abstract class AudioWorkletProcessor {
  readonly port: MessagePort
}
declare function registerProcessor(
  name: string,
  processor: new (options: AudioWorkletNodeOptions) => AudioWorkletProcessor,
): void

const FRAME_SAMPLES = 2048

/** The audio thread has no finer clock than whole milliseconds, so it waits for the next one to begin. */
function nextMillisecond(): number {
  const before = Date.now()
  let now = before
  while (now === before) now = Date.now()
  return now
}

/** Makes the sound, and tells the page when each frame of it was complete. */
class FrameSource extends AudioWorkletProcessor {
  private made: number

  constructor({ processorOptions }: AudioWorkletNodeOptions) {
    super()
    this.made = -processorOptions.lateBySamples
  }

  process(_inputs: Float32Array[][], outputs: Float32Array[][]): boolean {
    const block = outputs[0]![0]!
    for (let i = 0; i < block.length; i += 1) block[i] = Math.random() - 0.5
    this.made += block.length
    if (this.made > 0 && this.made % FRAME_SAMPLES === 0) this.port.postMessage(nextMillisecond())
    return true
  }
}

/** The least that a capture has to do: collect, convert, post. */
class BareCapture extends AudioWorkletProcessor {
  private readonly samples = new Float32Array(FRAME_SAMPLES)
  private filled = 0
  private toSkip: number

  constructor({ processorOptions }: AudioWorkletNodeOptions) {
    super()
    this.toSkip = processorOptions.lateBySamples
  }

  process(inputs: Float32Array[][]): boolean {
    const block = inputs[0]?.[0]
    if (!block) return true
    if (this.toSkip > 0) {
      this.toSkip -= block.length
      return true
    }
    this.samples.set(block, this.filled)
    this.filled += block.length
    if (this.filled === FRAME_SAMPLES) this.post()
    return true
  }

  private post(): void {
    const frame = new Int16Array(FRAME_SAMPLES)
    for (let i = 0; i < FRAME_SAMPLES; i += 1) frame[i] = this.samples[i]! * 32_767
    this.port.postMessage(frame.buffer, [frame.buffer])
    this.filled = 0
  }
}

registerProcessor('bench-frame-source', FrameSource)
registerProcessor('bench-bare-capture', BareCapture)

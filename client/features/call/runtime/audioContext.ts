/** What the audio contexts of a call share: their level meter, and their end. */

const METER_POINTS = 512
const METER_INTERVAL_MS = 100
const LEVEL_GAIN = 300

export interface LevelMeter {
  /** What is connected to this is measured. */
  input: AudioNode
  /** Reports a last level of 0. */
  stop(): void
}

/** Reports the loudness from 0 to 100. */
export function startLevelMeter(context: AudioContext, onLevel: (level: number) => void): LevelMeter {
  const analyser = context.createAnalyser()
  analyser.fftSize = METER_POINTS
  const bytes = new Uint8Array(METER_POINTS)
  const timer = setInterval(() => {
    analyser.getByteTimeDomainData(bytes)
    const energy = bytes.reduce((sum, byte) => sum + ((byte - 128) / 128) ** 2, 0)
    onLevel(Math.min(100, Math.round(Math.sqrt(energy / METER_POINTS) * LEVEL_GAIN)))
  }, METER_INTERVAL_MS)
  return {
    input: analyser,
    stop() {
      clearInterval(timer)
      onLevel(0)
    },
  }
}

/** Returns what stops it. */
export function meterStream(context: AudioContext, stream: MediaStream, onLevel: (level: number) => void) {
  const source = context.createMediaStreamSource(stream)
  const meter = startLevelMeter(context, onLevel)
  source.connect(meter.input)
  return (): void => {
    source.disconnect()
    meter.stop()
  }
}

export function closeContext(context: AudioContext | null | undefined): void {
  context?.close().catch((error: unknown) => console.debug('[CallLink] A context was closed already:', error))
}

/** Not waited for: without a gesture of the user it may never answer. */
export function wakeContext(context: AudioContext): void {
  context.resume().catch((error: unknown) => console.debug('[CallLink] A context stays suspended:', error))
}

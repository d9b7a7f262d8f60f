export const DEVICE_LEVEL_BAR_COUNT = 22
export const MOST_LEVEL = 17
/** The microphone's volume counts in thirds of a level. */
export const VOLUME_PER_LEVEL = 3

export const litBars = (level: number): number => Math.round((level / MOST_LEVEL) * DEVICE_LEVEL_BAR_COUNT)

/** Reports the root mean square of the sound with every frame, until the result is called. */
export function followLoudness(analyser: AnalyserNode, report: (rms: number) => void): () => void {
  const samples = new Float32Array(analyser.fftSize)
  let frame = requestAnimationFrame(function measure() {
    frame = requestAnimationFrame(measure)
    analyser.getFloatTimeDomainData(samples)
    report(Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length))
  })
  return () => cancelAnimationFrame(frame)
}

export function closeContext(context: AudioContext | undefined): void {
  // It only fails for a context that is closed already.
  context?.close().catch(() => undefined)
}

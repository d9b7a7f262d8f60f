/** Writes how loud the speech is, once a frame and only while it plays in the foreground. */
import { onScopeDispose, watch, type Ref } from 'vue'
import { isUiForeground } from '@/core/platform'
import { ttsOutputLevel } from '@/realtime/speech'

/** Follows the loudest moments, so that a quiet voice fills the meter as a loud one does. */
function createLevelReader() {
  let smoothed = 0
  let peak = 0.06
  return (analyser: AnalyserNode): number => {
    const bins = new Uint8Array(analyser.frequencyBinCount)
    const samples = new Uint8Array(analyser.fftSize)
    analyser.getByteFrequencyData(bins)
    analyser.getByteTimeDomainData(samples)
    const average = bins.reduce((sum, bin) => sum + bin, 0) / bins.length
    const rms = Math.sqrt(samples.reduce((sum, byte) => sum + ((byte - 128) / 128) ** 2, 0) / samples.length)
    const strength = Math.max((average / 255) * 0.8, rms * 1.15)
    peak = Math.max(strength, peak * 0.995, 0.04)
    const level = Math.min(1, strength / Math.max(peak * 1.8, 0.08)) ** 1.35 * 92
    smoothed = smoothed * 0.72 + level * 0.28
    return Math.round(smoothed)
  }
}

/** A gentle swing, where the sound can't be measured. */
function guessLevel({ volume, currentTime }: HTMLAudioElement): number {
  const swing = Math.round(((Math.sin(currentTime * 8) + 1) / 2) * 30)
  return Math.min(100, Math.max(12, Math.round(volume * 55)) + swing)
}

export function useLevelMeter(
  element: HTMLAudioElement,
  isPlaying: Readonly<Ref<boolean>>,
  analyser: () => AnalyserNode | null,
): void {
  let frame: number | null = null

  function start(): void {
    const readLevel = createLevelReader()
    const draw = (): void => {
      const measured = analyser()
      ttsOutputLevel.value = measured ? readLevel(measured) : guessLevel(element)
      frame = requestAnimationFrame(draw)
    }
    frame = requestAnimationFrame(draw)
  }

  function stop(): void {
    if (frame === null) return
    cancelAnimationFrame(frame)
    frame = null
    ttsOutputLevel.value = 0
  }

  watch(
    () => isPlaying.value && isUiForeground.value,
    (isWanted) => (isWanted ? start() : stop()),
    { flush: 'sync' },
  )
  onScopeDispose(stop)
}

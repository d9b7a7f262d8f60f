/** Leads an element's sound through an analyser. From then on the context is what chooses the device. */
import { canChooseDevice, type Sink } from './outputDevice'

const FFT_SIZE = 256
const SMOOTHING = 0.75
/** A change of device suspends the context for a moment, which nobody needs to know. */
const MOMENT_MS = 500

export interface MeterGraphOptions {
  element: HTMLAudioElement
  /** False where only the element may play. */
  isWanted: boolean
  applyDevice(): Promise<void>
  onDeviceLost(): Promise<void>
  onStateChange(): void
}

export function createMeterGraph(options: MeterGraphOptions) {
  const { element, isWanted, applyDevice, onDeviceLost, onStateChange } = options
  let context: AudioContext | null = null
  let analyser: AnalyserNode | null = null
  // A context that can't choose would take the sound away from the device that the element has chosen.
  let isPossible =
    isWanted &&
    typeof AudioContext !== 'undefined' &&
    (canChooseDevice(AudioContext.prototype) || !canChooseDevice(element))

  function createContext(): AudioContext {
    const created = new AudioContext()
    created.addEventListener('error', () => void onDeviceLost().then(wake))
    created.addEventListener('statechange', () => {
      if (created.state === 'running') return onStateChange()
      void wake()
      setTimeout(onStateChange, MOMENT_MS)
    })
    return created
  }

  /** Connects only a context that runs on the right device: an element can't be taken out again. */
  async function wake(): Promise<void> {
    if (!isPossible || (analyser && context?.state === 'running')) return
    try {
      context ??= createContext()
      await applyDevice()
      if (isPossible) await context.resume()
      if (analyser || !isPossible) return
      const source = context.createMediaElementSource(element)
      analyser = Object.assign(context.createAnalyser(), {
        fftSize: FFT_SIZE,
        smoothingTimeConstant: SMOOTHING,
      })
      source.connect(analyser).connect(context.destination)
    } catch (error) {
      console.warn('[TTS] the level meter is not available:', error)
    }
  }

  return {
    wake,
    analyser: (): AnalyserNode | null => analyser,
    /** The system has suspended the context, and with it the element's sound. */
    isSilenced: (): boolean => analyser !== null && context?.state !== 'running',
    sinks: (): Sink[] =>
      [context, analyser ? null : element].flatMap((to) => (canChooseDevice(to) ? [to] : [])),
    async dispose(): Promise<void> {
      isPossible = false
      await context?.close()
    },
  }
}

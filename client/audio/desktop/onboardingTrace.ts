/** A trace of the onboarding trial's audio path, for a desktop shell that keeps one. */
import { desktopApi, isNativeFeatureSupported, NATIVE_FEATURE } from '@/core/platform'

const warn = (error: unknown): void => console.warn('[Onboarding] The audio trace failed:', error)

type TraceChunk = (capture: string, sequence: number, frames: number, sampleRate: number) => void

const ignoreChunk: TraceChunk = () => {}
let traceChunk = ignoreChunk

/** Records the first chunk of each capture while a trace is open. */
export const traceOnboardingNativeChunk: TraceChunk = (...chunk) => traceChunk(...chunk)

/** Open until the signal fires. The result records one event, or drops it where nothing is traced. */
export function openNativeTrace(signal: AbortSignal): (event: object) => void {
  const isOffered = isNativeFeatureSupported(NATIVE_FEATURE.DESKTOP_ONBOARDING_DIAGNOSTICS)
  const trace = isOffered ? desktopApi()?.onboardingDiagnostics : undefined
  if (!trace) return () => {}

  const captures = new Set<string>()
  const recordFirst: TraceChunk = (capture, sequence, frames, sampleRate) => {
    if (captures.has(capture)) return
    captures.add(capture)
    trace.record({ stage: 'renderer', capture, sequence, frames, sampleRate })
  }
  traceChunk = recordFirst
  trace.begin().catch(warn)
  signal.addEventListener('abort', () => {
    // A later trial may have taken over.
    if (traceChunk === recordFirst) traceChunk = ignoreChunk
    trace.finish().catch(warn)
  })
  return (event) => trace.record({ ...event })
}

/** A trace of the trial's audio path, for a desktop shell that keeps one. */
import { desktopApi, isNativeFeatureSupported, NATIVE_FEATURE } from '@/core/platform'
import { connectPort } from '@/core/port'
import { nativeChunkTracePort } from '@/audio'

const warn = (error: unknown): void => console.warn('[Onboarding] The audio trace failed:', error)

/** Open until the signal fires. The result records one event, or drops it where nothing is traced. */
export function openNativeTrace(signal: AbortSignal): (event: object) => void {
  const isOffered = isNativeFeatureSupported(NATIVE_FEATURE.DESKTOP_ONBOARDING_DIAGNOSTICS)
  const trace = isOffered ? desktopApi()?.onboardingDiagnostics : undefined
  if (!trace) return () => {}

  const captures = new Set<string>()
  const disconnect = connectPort(nativeChunkTracePort, {
    traceOnboardingNativeChunk(capture, sequence, frames, sampleRate) {
      if (captures.has(capture)) return
      captures.add(capture)
      trace.record({ stage: 'renderer', capture, sequence, frames, sampleRate })
    },
  })
  trace.begin().catch(warn)
  signal.addEventListener('abort', () => {
    disconnect()
    trace.finish().catch(warn)
  })
  return (event) => trace.record({ ...event })
}

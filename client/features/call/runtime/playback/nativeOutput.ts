/** Speech that the phone shell plays itself, so that it can keep it out of the microphone. */
import { createLatest } from '@shared/util/latest'
import type { MobileAudioCallOutput, MobileCallAudioChunk } from '@/audio'
import type { CallDiagnostics } from '../diagnostics'

export function createNativePlayer(diagnostics: CallDiagnostics, onActivity: () => void) {
  const runs = createLatest()
  let output: MobileAudioCallOutput | null = null
  let sounding = 0

  function count(change: number): void {
    sounding += change
    onActivity()
  }

  /** What was handed over is silenced; the output stays for what comes next. */
  function stop(): void {
    runs.cancel()
    output?.stop().catch((error: unknown) => diagnostics.failed('stop', error))
    count(-sounding)
  }

  return {
    stop,
    use(next: MobileAudioCallOutput | null): void {
      stop()
      output = next
    },
    async append(chunk: MobileCallAudioChunk, volume: number): Promise<void> {
      const isCurrent = runs.hold()
      const weight = chunk.audio ? 1 : 0
      count(weight)
      try {
        const answer = await output?.append(chunk, volume)
        if (answer?.played && isCurrent()) diagnostics.ended()
      } catch (error) {
        if (isCurrent()) diagnostics.failed('schedule', error)
      }
      if (isCurrent()) count(-weight)
    },
    setVolume(volume: number): void {
      output?.setVolume(volume).catch((error: unknown) => diagnostics.failed('volume', error))
    },
    isActive: (): boolean => output !== null,
    isSounding: (): boolean => sounding > 0,
  }
}

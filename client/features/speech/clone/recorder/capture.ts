/** What the two ways of recording a sample have in common. */
import { phoneAudioPort } from '@/audio'

export interface CaptureOptions {
  /** Empty or "default" for the system's choice. */
  deviceId: string | null
  /** Aborting closes the microphone, also one that is still being opened. */
  signal: AbortSignal
  /** The level from 0 to 1, and how far into the recording it was measured. */
  onLevel(level: number, elapsedMs: number): void
  /** The microphone is gone. */
  onLost(): void
}

export interface Sample {
  blob: Blob
  durationMs: number
}

export interface Capture {
  stop(): Promise<Sample>
}

export function reportCapture(
  phase: 'clone_begin' | 'clone_ready' | 'clone_failed' | 'clone_end',
  facts: { requestedId: string | null; track?: MediaStreamTrack },
): void {
  void phoneAudioPort.reportIosAudioSnapshot(phase, facts)
  void phoneAudioPort.reportAndroidAudioOperation(phase, facts)
}

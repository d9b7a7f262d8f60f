import type { Ref } from 'vue'
import type { MobileTtsPlayback } from '@/audio/phone'
import type { TtsPlaybackHealth, TtsPlaybackPosition, TtsReadyItem } from '@/realtime/task'

/** A phone's own player. The phone plugin's can also resume and tell its position. */
export type NativeTtsPlayer = Pick<
  MobileTtsPlayback,
  'prepare' | 'recover' | 'play' | 'stop' | 'setVolume' | 'dispose'
> &
  Partial<Pick<MobileTtsPlayback, 'resume' | 'hasPlayback' | 'readPlaybackPosition'>>

export interface ClipPlayback {
  readonly clip: TtsReadyItem
  readonly rate: number
  /** Aborts when the clip has ended, failed or was stopped; its address is then no longer valid. */
  readonly signal: AbortSignal
  onStarted(): void
  onEnded(): void
  onFailed(): void
}

export type TtsDiagnosticEvent =
  | 'tts_attempt'
  | 'tts_blocked'
  | 'tts_health'
  | 'tts_fallback'
  | 'tts_fallback_started'
  | 'tts_failed'

/** What every way to the loudspeaker is given. */
export interface OutputContext {
  readonly isPlaying: Ref<boolean>
  readonly health: Ref<TtsPlaybackHealth>
  readonly volume: Readonly<Ref<number>>
  /** `disposed` is final. */
  setState(state: TtsPlaybackHealth['state']): void
  report(event: TtsDiagnosticEvent, element?: HTMLMediaElement): void
  /** The user is to be told that a clip couldn't be played. */
  onUnplayable(): void
}

export interface OutputPath {
  play(playback: ClipPlayback): void
  stop(): void
  /** After a gesture of the user. */
  prepare(): Promise<boolean>
  /** After the app was away. A clip that can't go on fails. */
  recover(): Promise<boolean>
  /** Goes on with a clip that the system paused. */
  resume(): void
  readPosition(): TtsPlaybackPosition | null
  /** The system has taken the clip away without a word. */
  hasLostClip(): boolean
  dispose(): Promise<void>
}

export type SpeechOutput = OutputPath & Pick<OutputContext, 'isPlaying' | 'health' | 'report'>

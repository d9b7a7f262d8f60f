/** `running` means that the service has confirmed it; `ended` that no trial time is left. */
export type TrialState = 'idle' | 'starting' | 'running' | 'paused' | 'ended' | 'error'

/** Who only wants to leave isn't held longer by a silent service; the trial goes on closing behind them. */
export const LEAVE_WITHIN_MS = 2500

export interface TrialParagraph {
  source: string
  target: string
  sourceLang?: string
  targetLang?: string
  sourceFinal: boolean
  targetFinal: boolean
}

export interface TrialSources {
  microphone: boolean
  /** The computer's sound. */
  system: boolean
  /** Empty or absent for the microphone that is chosen in the audio settings. */
  deviceId?: string
}

export type PlaybackSupport = 'supported' | 'unsupported' | 'loading' | 'unavailable'

export interface PlaybackSettings {
  /** 0 to 1. */
  volume: number
  /** In seconds. */
  delay: number
}

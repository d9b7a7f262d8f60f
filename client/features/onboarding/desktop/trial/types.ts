/*
 * Describes what the trial's card is given and how its transcript and playback are set, for the
 * scripted form and the live one alike.
 */
import type { PairSide } from '../../content/languages'
import type { PlaybackSettings, PlaybackSupport, TrialParagraph, TrialSources } from '../../trial/types'

export interface TranslationPreviewProps {
  source: string
  target: string
  /**
   * Runs parallel to `targetLines`: the scripted form takes both sides of a sentence by the same
   * index.
   */
  lines: readonly string[]
  targetLines: readonly string[]
  running: boolean
  /** A real trial feeds the card; otherwise it plays `lines` by itself. */
  live?: boolean
  sentenceStates?: readonly TrialParagraph[]
  playbackSupport?: Record<PairSide, PlaybackSupport>
  playbackActive?: boolean
  liveVolume?: number
  microphoneDeviceId?: string | undefined
  /**
   * A side left out leaves the card's own switch as it is.
   */
  selectedAudioSources?: Pick<TrialSources, 'microphone' | 'system'>
}

export interface SidePlayback extends PlaybackSettings {
  enabled: boolean
}

export type TextView = 'mixed' | 'original-only' | 'translation-only'

export interface TranscriptDisplay {
  fontSize: number
  isFlipped: boolean
  view: TextView
}

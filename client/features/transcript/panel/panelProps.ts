/** What the host of the panels decides: the home page, or the page of somebody who watches a presentation. */
import type { RealtimeMode, SingleChannelIndex } from '@/core/deviceSettings'
import type { RealtimeSpeaker } from '@/realtime/speakers'

export type PanelIndex = 0 | 1

/** The speech player of a viewer, as far as a panel shows and rules it. */
export interface ViewerPlaybackController {
  readonly isPlaying: boolean
  readonly isAudible: boolean
  readonly isPlaybackInterruptible: boolean
  readonly ttsBehindLatest: boolean
  readonly ttsBacklogCount: number
  readonly currentPlayingText: string | null
  readonly currentPlayingTransType: string | null
  readonly currentPlayingSentenceKeys: readonly string[]
  readPlaybackPosition(): { source: string; currentTime: number; duration: number } | null
  interrupt(): void
  jumpToLatest(): void
}

/** Passed through to the panels. All but the first and `pipActive` matter to viewers only. */
export interface ViewerProps {
  /** The panels belong to somebody who only watches. */
  readonly viewerReadonly?: boolean
  readonly viewerTtsEnabled?: boolean
  readonly viewerTtsPlaybackController?: ViewerPlaybackController | null
  /** The presentation is live, so that playback can be ruled. */
  readonly viewerPlaybackActive?: boolean
  readonly viewerTtsVolume?: number
  /** Seconds. */
  readonly viewerTtsPlaybackDelay?: number
  /** Whether the phone's small picture may be entered; unset follows the running task. */
  readonly pipActive?: boolean
  readonly viewerTargetLangs?: readonly string[]
  readonly viewerSelectedTargetLang?: string
  readonly viewerSourceLang?: string
  readonly viewerSpeakerLabelsEnabled?: boolean
  readonly viewerSpeakers?: readonly RealtimeSpeaker[]
}

export interface PanelsProps extends ViewerProps {
  /** Source and target joined by a hyphen, one pair a panel; the second may be empty. */
  readonly langPairs: readonly string[]
  readonly isSingleChannel?: boolean
  readonly singleChannelIndex?: SingleChannelIndex
  readonly activeMode?: RealtimeMode
}

export interface PanelProps extends ViewerProps {
  readonly initTransLang: string
  readonly index: PanelIndex
  readonly panelVisible?: boolean
  /** Another panel's language picker is open. */
  readonly closeLanguagePicker?: boolean
}

/** Changes that a viewer makes in a panel, for the page that keeps them. */
export interface ViewerEvents {
  'update-viewer-tts-enabled': [enabled: boolean]
  'update-viewer-tts-volume': [volume: number]
  'update-viewer-tts-playback-delay': [seconds: number]
  'update-viewer-target-lang': [lang: string]
}

/** What a tap and an event do to the player of local recordings. */

export type PlaybackState = 'closed' | 'preparing' | 'playing' | 'paused' | 'ended' | 'failed'
export type PlaybackTap = 'open' | 'pause' | 'resume'
export type PlaybackEvent =
  | 'select'
  | 'started'
  | 'pause'
  | 'interrupt'
  | 'complete'
  | 'failure'
  | 'close'
  | 'background'
  | 'capture'

interface PlaybackRules {
  /** A tap on the recording that is already selected; a tap on another one always opens it. */
  readonly tapSame: Readonly<Record<PlaybackState, PlaybackTap>>
  readonly events: Readonly<Record<PlaybackEvent, PlaybackState>>
  /** Entering any other state releases the audio output. */
  readonly holdsAudio: readonly PlaybackState[]
}

export const playback_rules_default: PlaybackRules = {
  tapSame: {
    closed: 'open',
    preparing: 'pause',
    playing: 'pause',
    paused: 'resume',
    ended: 'open',
    failed: 'open',
  },
  events: {
    select: 'preparing',
    started: 'playing',
    pause: 'paused',
    interrupt: 'paused',
    complete: 'ended',
    failure: 'failed',
    close: 'closed',
    background: 'closed',
    capture: 'closed',
  },
  holdsAudio: ['preparing', 'playing'],
}

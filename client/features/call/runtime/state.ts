/** What the screens of a call read. One flat reactive record; its lists and records are replaced, not changed. */
import { shallowReactive } from 'vue'
import type { MessageKey } from '@/locales'
import type { CallGap } from './gaps'
import type { CallTranscriptLine } from './lines'

export const DEFAULT_DEVICE = 'default'

export type CallConnectionState =
  | 'idle'
  | 'connecting'
  | 'waiting_peer'
  | 'live'
  | 'peer_left'
  | 'ended'
  | 'declined'
  | 'error'

/** What one attempt at a call leaves behind. */
export interface CallProgress {
  connectionState: CallConnectionState
  /** This side's own link to the service. */
  localConnectionState: 'idle' | 'connecting' | 'reconnecting' | 'connected'
  peerState: 'unknown' | 'waiting' | 'connected' | 'left'
  /** Once set, nothing connects and nothing is heard until a reset. */
  terminalState: 'ended' | 'declined' | null
  endReason: string | null
  errorReason: string | null
  errorMessage: string | null
  /** The service is moving the call to another server. */
  migrating: boolean
  /** The service has confirmed the start on the current connection. */
  started: boolean
  taskId: number | null
  guestVoiceResult: { applied: boolean; requestId: number } | null
  accountCloneState: { state: string; requestId: number } | null
  guestCloneState: string | null
  peerCloneState: string | null
}

export interface CallState extends CallProgress {
  /** Outlasts reconnects. */
  callStartedAt: number | null
  /** The notice that the other side has joined was shown. The panels may go and come back meanwhile. */
  isPeerAnnounced: boolean
  lines: readonly CallTranscriptLine[]
  gaps: readonly CallGap[]

  micActive: boolean
  micMuted: boolean
  /** 0 to 100, like the output's. */
  inputLevel: number
  inputDeviceId: string
  /** The microphone is gone, and no other is in its place yet. */
  inputUnavailable: boolean
  /** The line is too slow for all that this side says. Outlasts reconnects. */
  isLosingSpeech: boolean

  soundEnabled: boolean
  /** 0 to 1. */
  playbackVolume: number
  peerSpeaking: boolean
  /** Empty for the system's default. */
  outputDeviceId: string
  pendingOutput: string | null
  /** The chosen output has failed: nothing is played until another choice succeeds. */
  outputBlocked: boolean
  outputLevel: number
}

export type ReportDeviceError = (key: MessageKey) => void

export const NO_PROGRESS: Readonly<CallProgress> = {
  connectionState: 'idle',
  localConnectionState: 'idle',
  peerState: 'unknown',
  terminalState: null,
  endReason: null,
  errorReason: null,
  errorMessage: null,
  migrating: false,
  started: false,
  taskId: null,
  guestVoiceResult: null,
  accountCloneState: null,
  guestCloneState: null,
  peerCloneState: null,
}

export const createCallState = (): CallState =>
  shallowReactive({
    ...NO_PROGRESS,
    callStartedAt: null,
    isPeerAnnounced: false,
    lines: [],
    gaps: [],
    micActive: false,
    micMuted: false,
    inputLevel: 0,
    inputDeviceId: DEFAULT_DEVICE,
    inputUnavailable: false,
    isLosingSpeech: false,
    soundEnabled: true,
    playbackVolume: 1,
    peerSpeaking: false,
    outputDeviceId: '',
    pendingOutput: null,
    outputBlocked: false,
    outputLevel: 0,
  })

/** Both are there, and what this side says is heard. */
export const isLive = (call: Pick<CallState, 'started' | 'connectionState'>): boolean =>
  call.started && call.connectionState === 'live'

/** A running call has lost its line, or is being moved: until the service has taken it up, nobody is heard. */
export const isBeingRestored = (call: CallState): boolean =>
  call.callStartedAt !== null &&
  call.terminalState === null &&
  (call.migrating || call.localConnectionState === 'reconnecting' || call.connectionState === 'connecting')

/** The text of a call that is over may stay. It must not show the other side as present, or a line as being spoken. */
export function markOver(call: CallState): void {
  call.terminalState ??= 'ended'
  call.started = false
}

/** A meter that moves says that this side is heard. */
export const shownInputLevel = (call: CallState, level: number): number =>
  call.micMuted || isBeingRestored(call) ? 0 : level

export const secondsSince = (startedAt: number | null, now: number): number =>
  startedAt === null ? 0 : Math.max(0, Math.floor((now - startedAt) / 1000))

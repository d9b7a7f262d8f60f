/** What each message of the service does to a call. Malformed and unknown ones do nothing. */
import { safeParse } from 'valibot'
import {
  type CallEventAction,
  type CallEventData,
  callEvents,
  type CallSegment,
} from '@shared/service/callSocket'
import { type Fields, fieldsOf } from '@shared/util/record'
import { isSpeechMissed } from '@/core/socket'
import type { CallDiagnostics } from './diagnostics'
import { addGap, type CallGap } from './gaps'
import { type CallSpeaker, EMPTY_TRANSCRIPT, reduceTranscript, type TranscriptEvent } from './lines'
import type { CallPlayback } from './playback/playback'
import type { CallSocket } from './socket'
import type { CallState } from './state'

export interface MessageNeeds {
  state: CallState
  socket: Pick<CallSocket, 'setUplink' | 'disconnect'>
  playback: Pick<CallPlayback, 'receive' | 'stop' | 'endConnection' | 'sounds'>
  diagnostics: Pick<CallDiagnostics, 'subtitle'>
  /**
   * When set, `peer_left` turns the uplink off; otherwise that message leaves the uplink as it
   * was.
   */
  pauseUplinkWhilePeerAway: boolean
}

/**
 * Mapped over every action, so an action added to `CallEventAction` doesn't compile until it has a
 * handler here.
 */
type Handlers = { [Action in CallEventAction]: (data: CallEventData<Action>) => void }

/**
 * Own keys only: an action such as "toString" would pass an `in` check by inheritance and then be
 * looked up as a schema.
 */
const isKnown = (action: unknown): action is CallEventAction =>
  typeof action === 'string' && Object.hasOwn(callEvents, action)

/**
 * An empty text counts as absent, so that the `??` chains in `fail` move on to their next choice.
 */
const textOf = (value: unknown): string | null => (typeof value === 'string' && value ? value : null)

function readFrame(text: string): Fields {
  try {
    return fieldsOf(JSON.parse(text))
  } catch {
    // Not JSON, and so no message.
    return {}
  }
}

/** Owners react at once to `started`, `connectionState` and `errorReason`, so these are written last. */
export function createMessages({
  state,
  socket,
  playback,
  diagnostics,
  pauseUplinkWhilePeerAway,
}: MessageNeeds) {
  const { sounds } = playback
  // The reducer's whole state stays in here; `state.lines` only gets its lines. Whoever clears one
  // must clear the other, or the next segment brings the old lines back.
  let transcript = EMPTY_TRANSCRIPT
  let onMigration: (() => void) | undefined
  /** The other side has been there on this connection, or had left before it: when they come next, they come back. */
  let hasMetPeer = false

  function transcribe(kind: TranscriptEvent['kind'], speaker: CallSpeaker, segment: CallSegment): void {
    const now = Date.now()
    transcript = reduceTranscript(transcript, {
      kind,
      speaker,
      segment,
      now,
      callStartedAt: state.callStartedAt,
    })
    // A segment that leaves the transcript empty doesn't start the clock. The reducer has run by
    // now, so for the first line it still saw a `callStartedAt` of null, unless a handler had set
    // it.
    if (transcript.lines.length > 0) state.callStartedAt ??= now
    state.lines = transcript.lines
  }

  function addGapNow(missedMs: CallGap['missedMs']): void {
    if (state.callStartedAt === null) return
    // Half a step before the next order: with `nextOrder` at 5 the gap gets 4.5, after whatever
    // has order 4 and before whatever gets 5. Two gaps with no new order between them share one
    // key, `gap:4.5`.
    const order = transcript.nextOrder - 0.5
    const atMs = Date.now() - state.callStartedAt
    state.gaps = addGap(state.gaps, { key: `gap:${order}`, order, atMs, missedMs })
  }

  /** This side is back. Who was alone before has missed nobody. */
  function noteReturn(missedMs: number): void {
    if (state.peerState !== 'connected') return
    // The service may report `connected` again after this side's own return. Without the reset,
    // `notePeer` would take that for the peer's return and note a second gap for the same break.
    hasMetPeer = false
    if (isSpeechMissed(missedMs)) addGapNow(missedMs)
  }

  /** Whoever comes back had a line that may have stood long before the service knew, if it ever told of it. */
  function notePeer(): void {
    // Null, because nobody here can tell how long the peer missed speech. Before the first line
    // there is nothing that a gap could interrupt.
    if (hasMetPeer && transcript.lines.length > 0) addGapNow(null)
    hasMetPeer = true
  }

  function confirmConnection(): void {
    state.migrating = false
    state.localConnectionState = 'connected'
  }

  function goLive(): void {
    sounds.connected()
    state.connectionState = 'live'
  }

  // Sound and uplink are shut down first, then the outcome is written, and `connectionState` last,
  // so whoever reacts to it finds `terminalState` and `endReason` in place. From then on `take`
  // drops whatever still comes in. A declined call ends without the closing sound.
  function finish(how: 'ended' | 'declined', reason: string | undefined): void {
    playback.endConnection()
    socket.setUplink(false)
    if (how === 'ended') sounds.ended()
    state.terminalState = how
    state.endReason = reason ?? null
    state.started = false
    state.connectionState = how
  }

  const CALL_STATES: Record<CallEventData<'call_state'>['state'], (reason: string | undefined) => void> = {
    waiting_host() {
      state.peerState = 'waiting'
      state.connectionState = 'waiting_peer'
    },
    connected() {
      // Kept if it is set already, so a peer who comes back doesn't restart the clock of the call.
      state.callStartedAt ??= Date.now()
      state.peerState = 'connected'
      notePeer()
      goLive()
    },
    peer_left() {
      sounds.ended()
      if (pauseUplinkWhilePeerAway) socket.setUplink(false)
      hasMetPeer = true
      state.peerState = 'left'
      state.connectionState = 'peer_left'
    },
    ended: (reason) => finish('ended', reason),
    declined: (reason) => finish('declined', reason),
  }

  const handlers: Handlers = {
    start_response({ taskId }) {
      confirmConnection()
      socket.setUplink(true)
      state.callStartedAt ??= Date.now()
      state.taskId = taskId ?? state.taskId
      state.started = true
      // The peer's leaving can be reported before this answer. Going live here would then hide
      // that the peer is away, so only a later `connected` does it.
      if (state.connectionState !== 'peer_left') goLive()
    },
    asr: (segment) => transcribe('recognition', 'me', segment),
    translation: (segment) => transcribe('translation', 'me', segment),
    call_peer_asr: (segment) => transcribe('recognition', 'peer', segment),
    call_peer_translation(segment) {
      // A blank translation is no subtitle to the diagnostics, yet the transcript still gets its
      // segment.
      if (segment.text?.trim()) diagnostics.subtitle()
      transcribe('translation', 'peer', segment)
    },
    tts_audio: ({ audioDataBase64 }) => playback.receive({ clip: audioDataBase64 }),
    tts_audio_chunk: (chunk) => playback.receive({ chunk }),
    call_state({ state: reported, reason }) {
      confirmConnection()
      CALL_STATES[reported](reason)
    },
    // The callback runs last, when the old socket is disconnected, playback is stopped and the
    // state says `connecting`. `migrating` stays true until `confirmConnection` runs on the next
    // `start_response` or `call_state`.
    system_notification() {
      state.migrating = true
      socket.disconnect()
      playback.stop()
      state.connectionState = 'connecting'
      onMigration?.()
    },
    call_guest_voice_result: (result) => (state.guestVoiceResult = result),
    call_account_clone_state: (answer) => (state.accountCloneState = answer),
    call_clone_state: (clone) => (state.guestCloneState = clone.state ?? null),
    call_peer_clone_state: (clone) => (state.peerCloneState = clone.state ?? null),
  }

  function handle<Action extends CallEventAction>(action: Action, data: unknown): void {
    // Missing data is checked as an empty object, so an action whose fields are all optional may
    // come without any.
    const { success, output } = safeParse(callEvents[action], data ?? {})
    if (success) handlers[action](output)
  }

  // Only an attempt to connect turns into the `error` state; a call that is live or waiting keeps
  // its state and just gets the message and the reason. `errorReason` falls back to 'error', so it
  // is never left empty.
  function fail({ reasonCode, msg, data }: Fields): void {
    if (state.connectionState === 'connecting') state.connectionState = 'error'
    state.errorMessage = textOf(msg) ?? textOf(data)
    state.errorReason = textOf(reasonCode) ?? 'error'
  }

  return {
    noteReturn,
    take(text: string): void {
      if (state.terminalState) return
      const message = readFrame(text)
      if (message.action === 'error') fail(message)
      else if (isKnown(message.action)) handle(message.action, message.data)
    },
    forgetConversation(): void {
      transcript = EMPTY_TRANSCRIPT
      state.lines = transcript.lines
      state.gaps = []
      state.callStartedAt = null
      hasMetPeer = false
      state.isPeerAnnounced = false
    },
    setOnMigration: (callback: () => void): void => void (onMigration = callback),
  }
}

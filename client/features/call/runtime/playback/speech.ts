/** The other side's speech, handed to whichever player can play it. It waits while the output is changing. */
import type { CallSpeechChunk } from '@shared/service/callSocket'
import type { CallDiagnostics } from '../diagnostics'
import type { CallState } from '../state'
import { isTooOld } from './age'
import { decodeBase64 } from './audioBytes'
import { createChunkPlayer } from './chunks'
import { createClipPlayer } from './clips'
import { type Destination, usableGraph } from './graph'
import { createNativePlayer } from './nativeOutput'

const MAX_WAITING = 128
/** Speech that has waited longer would talk over what is said now. */
const STALE_MS = 1500

export type SpeechMessage = { clip: string | undefined } | { chunk: CallSpeechChunk }

export interface SpeechNeeds {
  state: CallState
  destination: Destination
  diagnostics: CallDiagnostics
  /** Of what the line delivers now. */
  arrivalAgeMs(): number
  onRoutingFailed(error: unknown): void
}

export function createSpeech({
  state,
  destination,
  diagnostics,
  arrivalAgeMs,
  onRoutingFailed,
}: SpeechNeeds) {
  const onActivity = (): void => {
    state.peerSpeaking = clips.isPlaying() || chunks.isSounding() || native.isSounding()
  }
  const native = createNativePlayer(diagnostics, onActivity)
  const clips = createClipPlayer({ state, destination, diagnostics, onActivity, onRoutingFailed })
  const chunks = createChunkPlayer({
    runningGraph: () => (destination.graph?.context.state === 'running' ? usableGraph(destination) : null),
    playClip: clips.add,
    onActivity,
    diagnostics,
  })
  let waiting: { message: SpeechMessage; arrivedAt: number }[] = []
  /** A clip that has lost a piece stays silent to its end: the rest might begin in the middle of a sample. */
  let droppedSeq: number | null = null

  function playClip(audio: string | undefined): void {
    diagnostics.receive(Boolean(audio), true, state.soundEnabled)
    if (!audio || !state.soundEnabled) return
    if (native.isActive()) void native.append({ format: 'file', audio }, state.playbackVolume)
    else clips.add(decodeBase64(audio))
  }

  function playChunk(chunk: CallSpeechChunk): void {
    const { audio = '', sampleRate, final } = chunk
    diagnostics.receive(Boolean(audio), final, state.soundEnabled)
    if (!state.soundEnabled || !(audio || final)) return
    if (native.isActive())
      void native.append({ format: 'pcm16', audio, sampleRate, final }, state.playbackVolume)
    else chunks.add(chunk)
  }

  function drop(message: SpeechMessage): void {
    if (!('chunk' in message)) return
    const { seq, final } = message.chunk
    chunks.drop(seq)
    droppedSeq = final ? null : seq
  }

  function deliver(message: SpeechMessage): void {
    if (state.outputBlocked || ('chunk' in message && message.chunk.seq === droppedSeq)) return drop(message)
    try {
      if ('chunk' in message) playChunk(message.chunk)
      else playClip(message.clip)
    } catch (error) {
      diagnostics.failed('invalidAudio', error)
      drop(message)
    }
  }

  return {
    native,
    clips,
    chunks,
    receive(message: SpeechMessage): void {
      if (isTooOld(arrivalAgeMs())) return drop(message)
      if (state.outputBlocked || !destination.switching || !state.soundEnabled) return deliver(message)
      if (waiting.length >= MAX_WAITING) drop(waiting.shift()!.message)
      waiting.push({ message, arrivedAt: Date.now() })
    },
    deliverWaiting(): void {
      const now = Date.now()
      for (const { message, arrivedAt } of waiting.splice(0)) {
        if (now - arrivedAt > STALE_MS) drop(message)
        else deliver(message)
      }
    },
    /** Of a new connection, after so long a time in which nothing was heard of the service. */
    beginConnection(gapMs: number): void {
      if (!isTooOld(gapMs)) return
      waiting = []
      chunks.skipWaiting()
      clips.skipWaiting()
    },
    /** The next connection may use the same numbers, and half a sample left over would make noise of its clip. */
    endConnection(): void {
      native.stop()
      chunks.dropUnfinished()
      droppedSeq = null
    },
    stop(): void {
      diagnostics.mark('stop')
      waiting = []
      droppedSeq = null
      native.stop()
      chunks.stop()
      clips.stop()
    },
  }
}

export type Speech = ReturnType<typeof createSpeech>

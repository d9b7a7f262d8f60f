/** The numbers and small rules by which a speech player keeps up with the speaker. */
import { shallowRef } from 'vue'

/** Synthesis speed of preset voices. */
export const TTS_DEFAULT_SPEED = 1.1

/** Most clips that are synthesised ahead. */
export const TTS_BUFFER_SIZE = 5

/** From this many waiting clips on, the player counts as behind the latest translation. */
export const TTS_BEHIND_LATEST_BACKLOG = 15

/** Loudness of all players, 0 to 100, written by their meters. */
export const ttsOutputLevel = shallowRef(0)

const UNHURRIED_BACKLOG = 3
const MAX_RATE = 1.5

/** Faster from the fourth waiting clip on. The phone's native player keeps its speed. */
export function getTtsPlaybackRate(backlog: number, isIosApp = false): number {
  if (isIosApp) return 1
  return Math.min(MAX_RATE, 1 + 0.1 * Math.max(0, backlog - UNHURRIED_BACKLOG))
}

/** How long the next clip in order is waited for before the player looks again. */
export function getTtsGapWaitMs(backlog: number): number {
  return 2000 - Math.min(1500, backlog * 150)
}

const ONE_AT_A_TIME: ReadonlySet<string> = new Set(['qwen3', 'qwen_audio31', 'qwen_audio'])

export function getTtsSynthesisLimit(provider: string | null | undefined): number {
  return provider && ONE_AT_A_TIME.has(provider) ? 1 : Number.POSITIVE_INFINITY
}

/** Speed of a cloned voice. */
export function getClonedVoiceSpeed(provider: string | null | undefined): number {
  return provider === 'qwen3' ? 1.15 : 1
}

export interface QueuedSpeech {
  readonly id: string
  readonly sentenceKeys: readonly string[]
  readonly text: string
  readonly transType: string
  readonly timestamp: number
  /** Place in the order of playing. */
  readonly seq?: number
}

export type ReadySpeech = Omit<QueuedSpeech, 'id' | 'timestamp'>

/** Everything not yet heard, as text and in its order, to be synthesised again. */
export function snapshotSpeechQueue(
  queues: {
    readonly ready: readonly ReadySpeech[]
    readonly inFlight: Iterable<QueuedSpeech>
    readonly pending: readonly QueuedSpeech[]
  },
  now: number,
): Omit<QueuedSpeech, 'seq'>[] {
  const ready = queues.ready.map((item) => ({
    ...item,
    id: `ready_${item.sentenceKeys[0] ?? 'unlinked'}`,
    timestamp: now,
  }))
  const place = (item: QueuedSpeech): number => item.seq ?? item.timestamp
  return [...ready, ...queues.inFlight, ...queues.pending]
    .sort((a, b) => place(a) - place(b))
    .map(({ id, sentenceKeys, text, transType, timestamp }) => ({
      id,
      sentenceKeys: [...sentenceKeys],
      text,
      transType,
      timestamp,
    }))
}

const targetOf = (pair: string): string => (pair.split('-', 2)[1] ?? '').trim().toLowerCase()

export function isSpeechLanguageChange(pair: string, nextPair: string | undefined): boolean {
  return nextPair !== undefined && targetOf(nextPair) !== targetOf(pair)
}

export function matchesSpeechPair(pair: string, wanted: string, matchTargetOnly = false): boolean {
  if (!matchTargetOnly) return pair === wanted
  const target = targetOf(pair)
  return target !== '' && target === targetOf(wanted)
}

export function isCancelledSpeechRequest(error: unknown): boolean {
  if (typeof error !== 'object' || error === null) return false
  const { name, code } = error as { name?: unknown; code?: unknown }
  return name === 'AbortError' || name === 'CanceledError' || code === 'ERR_CANCELED'
}

interface PlaybackControlSource {
  readonly isPlaybackInterruptible: unknown
  readonly playbackHealth: unknown
  readonly ttsBehindLatest: unknown
  readonly ttsBacklogCount: unknown
  pauseTtsAudio(): void
  jumpToLatest(): void
}

/** What the interface may do with a running player. */
export function toTtsPlaybackControls<T extends PlaybackControlSource>(player: T) {
  return {
    isPlaybackInterruptible: player.isPlaybackInterruptible as T['isPlaybackInterruptible'],
    playbackHealth: player.playbackHealth as T['playbackHealth'],
    ttsBehindLatest: player.ttsBehindLatest as T['ttsBehindLatest'],
    ttsBacklogCount: player.ttsBacklogCount as T['ttsBacklogCount'],
    interrupt: () => player.pauseTtsAudio(),
    jumpToLatest: () => player.jumpToLatest(),
  }
}

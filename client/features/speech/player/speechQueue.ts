/**
 * Everything that is still to be heard, in one list in the order of hearing. A sentence keeps its place
 * while it turns from text into audio, and only the first place is ever played: so nothing overtakes, and
 * what fails or is merged leaves no gap to wait for.
 */
import { computed, shallowRef } from 'vue'
import { type QueuedSpeech, snapshotSpeechQueue } from '@/realtime/speech'
import type { TtsReadyItem } from '@/realtime/task'
import { mergeShortSentences } from '../synthesis/mergeSentences'
import { type Clip, releaseClip } from './clips'

export type TtsSentenceItem = Required<QueuedSpeech>

/** Aborted as soon as the sentence has left the queue or has become pending again. */
export interface Synthesis {
  readonly state: 'inFlight'
  readonly sentence: TtsSentenceItem
  readonly abort: AbortController
}

type Place =
  | { readonly state: 'pending'; readonly sentence: TtsSentenceItem }
  | Synthesis
  | { readonly state: 'ready'; readonly clip: TtsReadyItem }

function discard(place: Place): void {
  if (place.state === 'ready') releaseClip(place.clip)
  if (place.state === 'inFlight') place.abort.abort()
}

export function createSpeechQueue() {
  const places = shallowRef<readonly Place[]>([])
  let nextSeq = 0

  const ready = computed(() => places.value.flatMap((place) => (place.state === 'ready' ? place.clip : [])))
  const sentencesIn = (state: 'pending' | 'inFlight', list = places.value): TtsSentenceItem[] =>
    list.flatMap((place) => (place.state === state ? place.sentence : []))

  function keepOnly(isKept: (place: Place) => boolean): void {
    const dropped = places.value.filter((place) => !isKept(place))
    places.value = places.value.filter(isKept)
    dropped.forEach(discard)
  }

  function addSentence(said: Pick<QueuedSpeech, 'text' | 'transType' | 'sentenceKeys'>): void {
    const [timestamp, seq] = [Date.now(), nextSeq++]
    const sentence = { ...said, id: `${timestamp}_${seq}`, timestamp, seq }
    places.value = [...places.value, { state: 'pending', sentence }]
  }

  function addClip(clip: Clip): void {
    places.value = [...places.value, { state: 'ready', clip: { ...clip, seq: nextSeq++ } }]
  }

  /** The first pending sentence, with the short ones that join it, unless enough is prepared before it. */
  function beginSynthesis(bufferSize: number, inFlightLimit: number): Synthesis | null {
    const list = places.value
    const start = list.findIndex((place) => place.state === 'pending')
    if (start < 0 || start >= bufferSize || sentencesIn('inFlight').length >= inFlightLimit) return null
    const end = list.findIndex((place, index) => index > start && place.state !== 'pending')
    const waiting = sentencesIn('pending', list.slice(start, end < 0 ? undefined : end))
    const { sentence, count } = mergeShortSentences(waiting)
    const synthesis: Synthesis = { state: 'inFlight', sentence, abort: new AbortController() }
    places.value = [...list.slice(0, start), synthesis, ...list.slice(start + count)]
    return synthesis
  }

  function completeSynthesis(synthesis: Synthesis, clip: Clip): void {
    if (!places.value.includes(synthesis)) return releaseClip(clip)
    const done: Place = { state: 'ready', clip: { ...clip, seq: synthesis.sentence.seq } }
    places.value = places.value.map((place) => (place === synthesis ? done : place))
  }

  /** The caller releases the clip. Null while the first place isn't ready. */
  function takeNextClip(): TtsReadyItem | null {
    const [first, ...rest] = places.value
    if (first?.state !== 'ready') return null
    places.value = rest
    return first.clip
  }

  function turnBackIntoText(): void {
    const queues = { ready: ready.value, inFlight: sentencesIn('inFlight'), pending: sentencesIn('pending') }
    const unheard = snapshotSpeechQueue(queues, Date.now())
    keepOnly(() => false)
    unheard.forEach(addSentence)
  }

  return {
    ready,
    backlog: computed(() => places.value.length),
    addSentence,
    addClip,
    beginSynthesis,
    completeSynthesis,
    failSynthesis: (synthesis: Synthesis): void => keepOnly((place) => place !== synthesis),
    takeNextClip,
    turnBackIntoText,
    keepOnlyAudio: (): void => keepOnly((place) => place.state === 'ready'),
    keepOnlyNewest(): void {
      const newest = places.value.at(-1)
      keepOnly((place) => place === newest)
    },
    clear: (): void => keepOnly(() => false),
  }
}

export type SpeechQueue = ReturnType<typeof createSpeechQueue>

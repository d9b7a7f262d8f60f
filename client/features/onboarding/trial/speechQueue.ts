/** Speaks the trial's final translations one after another. Whatever fails here, the text goes on. */
import { computed, ref, shallowReactive, watch } from 'vue'
import { type OnboardingSession, speakTrialSentence } from '@shared/service/onboarding'
import { answerOr } from '@shared/util/time'
import { langMatches } from '@/realtime/catalogue'
import { refreshProductTtsCatalog } from '@/realtime/speech'
import type { PairSide } from '../content/languages'
import type { ClipPlayer } from '../playback/clipPlayer'
import { onboardingTrialMessage } from '../service/errors'
import { onboardingRequest } from '../service/request'
import { describeCapability, playbackSupportOf } from './speechSupport'
import type { TrialTranscript } from './transcript'
import type { PlaybackSettings } from './types'

/**
 * Caps the delay from the playback settings, which is given in seconds: 2.5 becomes 2500 ms, and
 * 15 is cut to 10 000.
 */
const LONGEST_DELAY_MS = 10_000

/**
 * Side, session and signal are those of the moment of queueing. `isValid` compares them with the
 * present, so an item that has been overtaken drops out on its own.
 */
interface TrialQueueItem {
  sentenceId: string
  side: PairSide
  session: OnboardingSession
  signal: AbortSignal
  /** Base64 sound, the failure to get it, or null when the sentence is not to be spoken after all. */
  synthesis?: Promise<string | Error | null>
}

export interface SpeechQueueParts {
  isActive: () => boolean
  source: () => string
  target: () => string
  transcript: Pick<TrialTranscript, 'session' | 'sentences'>
  playClip: ClipPlayer['play']
}

/**
 * A signal that is already aborted fires no further event, so `speak` checks the item before it
 * waits on this.
 */
const whenAborted = (signal: AbortSignal): Promise<unknown> =>
  new Promise((resolve) => signal.addEventListener('abort', resolve, { once: true }))

export function createSpeechQueue({ isActive, source, target, transcript, playClip }: SpeechQueueParts) {
  const isOn = { source: ref(false), target: ref(true) }
  const settings: Record<PairSide, PlaybackSettings> = {
    source: { volume: 1, delay: 0 },
    target: { volume: 1, delay: 0 },
  }
  const support = computed(() => ({
    source: playbackSupportOf(source()),
    target: playbackSupportOf(target()),
  }))

  const queue: TrialQueueItem[] = []
  /** Queued once, or on screen when the speech was stopped. */
  const handled = new Set<string>()
  // Reactive because `playbackMessage` is computed from it. A sentence stays in here until its
  // clip has played to the end or the speech is stopped.
  const failed = shallowReactive(new Set<string>())
  const isRunning = ref(false)
  let generation = new AbortController()
  /** The system has paused a clip; it waits at the head of the queue for a retry. */
  let isHeld = false
  let isPlaying = false

  // The target language is asked first, so it wins where a sentence's language matches both.
  function sideOf(sentenceId: string): PairSide | null {
    const language = transcript.sentences.value[sentenceId]?.targetLang
    if (langMatches(language, target())) return 'target'
    return langMatches(language, source()) ? 'source' : null
  }

  // Asked again after the waits in `request` and `speak`, since a switch, the session, the pair or
  // the catalogue may have changed meanwhile.
  const isValid = ({ sentenceId, side, session, signal }: TrialQueueItem): boolean =>
    !signal.aborted &&
    isActive() &&
    transcript.session.value?.id === session.id &&
    sideOf(sentenceId) === side &&
    support.value[side] === 'supported' &&
    isOn[side].value

  async function request(item: TrialQueueItem): Promise<string | null> {
    const { sentenceId, side, session, signal } = item
    if (support.value[side] === 'loading' && !(await refreshProductTtsCatalog())) return null
    if (!isValid(item)) return null
    // The side sent is `target` for both sides of the pair, because it is the translation that is
    // spoken. The item's own side only picks the switch, the support and the settings.
    const body = { sentenceId, side: 'target' } as const
    return (await onboardingRequest(speakTrialSentence, { session, signal, body })).audio
  }

  // The first caller starts the request and later ones share its promise, so a prepared clip isn't
  // asked for twice. A failure becomes a value, since a rejection that nobody awaits yet would
  // count as unhandled.
  const synthesize = (item: TrialQueueItem) =>
    (item.synthesis ??= request(item).catch((cause: unknown) => new Error('synthesis_failed', { cause })))

  async function speak(item: TrialQueueItem): Promise<void> {
    const sound = await synthesize(item)
    if (!sound || !isValid(item)) return
    const delayMs = Math.min(settings[item.side].delay * 1000, LONGEST_DELAY_MS)
    if (delayMs > 0) await answerOr(delayMs, whenAborted(item.signal), undefined)
    if (!isValid(item)) return
    // A failure during the preparation surfaces only when it is the sentence's turn, and ends in
    // `noteFailure`.
    if (sound instanceof Error) throw sound
    isPlaying = true
    if (queue[0]) void synthesize(queue[0])
    const { volume } = settings[item.side]
    const outcome = await playClip(sound, { volume, signal: item.signal, isWanted: () => isValid(item) })
    if (!isValid(item)) return
    if (outcome === 'ended') failed.delete(item.sentenceId)
    if (outcome !== 'held') return
    isHeld = true
    // The item goes back with its sound, so a retry needs no new request. It also stays in
    // `handled`, which keeps `enqueue` from adding it a second time.
    queue.unshift(item)
    failed.add(item.sentenceId)
  }

  function noteFailure(item: TrialQueueItem, error: unknown): void {
    if (!isValid(item)) return
    console.warn('[Onboarding] A translation was not spoken:', error)
    // Otherwise `enqueue` would turn the retry away as already handled.
    handled.delete(item.sentenceId)
    failed.add(item.sentenceId)
  }

  const takeNext = (): TrialQueueItem | undefined => (isHeld ? undefined : queue.shift())

  async function run(): Promise<void> {
    if (isRunning.value) return
    const { signal } = generation
    for (let item = takeNext(); item; item = takeNext()) {
      isRunning.value = true
      try {
        await speak(item)
      } catch (error) {
        noteFailure(item, error)
      }
      // `stop` clears `isRunning`, so a newer run may be at work by now. The old one leaves
      // without touching the flags, which belong to the newer one.
      if (signal.aborted) return
      isPlaying = false
    }
    isRunning.value = false
  }

  function enqueue(sentenceId: string): void {
    const session = transcript.session.value
    const side = sideOf(sentenceId)
    if (!session || !side || !isOn[side].value || handled.has(sentenceId)) return
    if (support.value[side] === 'unsupported' || support.value[side] === 'unavailable') return
    handled.add(sentenceId)
    const item = { sentenceId, side, session, signal: generation.signal }
    queue.push(item)
    // `speak` prepares the next item when its clip starts. One that arrives at an empty queue
    // after that moment is prepared here.
    if (isPlaying && queue.length === 1) void synthesize(item)
    void run()
  }

  function stop(): void {
    queue.length = 0
    isHeld = isPlaying = isRunning.value = false
    // This includes sentences that are still unfinished, so their final translation isn't spoken
    // later either.
    for (const sentenceId of Object.keys(transcript.sentences.value)) handled.add(sentenceId)
    failed.clear()
    generation.abort()
    generation = new AbortController()
  }

  // The hold has to go first, or `takeNext` would hand out nothing. The closing `run` is for the
  // held item, which `enqueue` skips.
  function retryPlayback(): void {
    isHeld = false
    for (const sentenceId of failed) enqueue(sentenceId)
    void run()
  }

  // Synchronous, so that a translation arriving right after the switch in the same tick already
  // counts as new or as handled.
  watch([isOn.source, isOn.target], stop, { flush: 'sync' })

  const isSpeakable = (sentenceId: string): boolean => {
    const side = sideOf(sentenceId)
    return side !== null && support.value[side] === 'supported'
  }

  return {
    enqueue,
    stop,
    forgetHandled: (): void => handled.clear(),
    exposed: {
      sourcePlaybackEnabled: isOn.source,
      targetPlaybackEnabled: isOn.target,
      playbackSupport: support,
      playbackActive: computed(() => isRunning.value),
      playbackMessage: computed(() =>
        [...failed].some(isSpeakable) ? onboardingTrialMessage('trial_playback_failed') : '',
      ),
      capabilityMessage: computed(() =>
        isActive() ? describeCapability({ source: source(), target: target() }) : '',
      ),
      configurePlayback(side: PairSide, { volume, delay }: Partial<PlaybackSettings>): void {
        settings[side] = { volume: volume ?? settings[side].volume, delay: delay ?? settings[side].delay }
      },
      stopPlayback: stop,
      retryPlayback,
      refreshProductTtsCatalog,
    },
  }
}

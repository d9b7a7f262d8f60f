/** The three minutes of translation before an account exists. It has a session and a socket of its own. */
import { computed, onScopeDispose, watch } from 'vue'
import { createOnboardingLightMessage, useAuthStore } from '@/core/account'
import { resolveUserErrorMessage } from '@/core/errors'
import { refreshProductTtsCatalog } from '@/realtime/speech'
import { localText } from '../desktop/messages'
import type { OnboardingKnowledge } from '../knowledge/keywords'
import { createClipPlayer } from '../playback/clipPlayer'
import {
  isTrialError,
  isWorthRetrying,
  OnboardingTrialError,
  onboardingTrialMessage,
} from '../service/errors'
import { finishOnboardingSession, sendExperimentCompletion } from '../service/finishSession'
import { fetchOnboardingSession, isForPair } from '../service/session'
import { readStoredOnboardingSession } from '../service/storedSession'
import { createTrialCapture } from './capture'
import { createTrialRuns } from './runs'
import { createSpeechQueue } from './speechQueue'
import { createTrialTranscript } from './transcript'
import { createTrialKnowledge } from './trialKnowledge'
import type { TrialState } from './types'

const ENDED_NOTICE = { duration: 4000, zIndex: 10_000 }

export interface TrialOptions {
  /** The trial's step is shown, and not as a preview. */
  active: () => boolean
  source: () => string
  target: () => string
  knowledge: () => OnboardingKnowledge
  preview?: () => boolean
  /** The onboarding was restarted from the settings. */
  replay?: boolean
  allowSystemAudio?: boolean
}

/** Ids of the sessions whose end has been told. */
const exhaustedNoticeShown = new Set<string>()

/**
 * The ended state wins over a trouble, and no trouble gives an empty text. A cancelled consent is
 * asked for before the general error class, which would word it by its code.
 */
function describe(state: TrialState, trouble: unknown): string {
  if (state === 'ended') return onboardingTrialMessage('trial_exhausted')
  if (!trouble) return ''
  if (isTrialError(trouble, 'consent_cancelled')) return localText('desktop.consentMissing')
  if (trouble instanceof OnboardingTrialError) return onboardingTrialMessage(trouble.code)
  return resolveUserErrorMessage(trouble, onboardingTrialMessage('trial_unavailable'), {
    useRawMessage: false,
  })
}

/**
 * Call it where an effect scope is active, as in a component's setup: the watchers below and the
 * clean-up hang on that scope. Showing the step restores, hiding it pauses, and the runs share the
 * transcript, capture and speech built here.
 */
export function useOnboardingTrial(options: TrialOptions) {
  const { active, source, target, preview, replay = false, allowSystemAudio = true } = options
  const auth = useAuthStore()
  let isDisposed = false
  // Turns false for good at disposal, so a restore still waiting for its answer then adopts
  // nothing.
  const isActive = (): boolean => !isDisposed && active()

  const transcript = createTrialTranscript()
  const capture = createTrialCapture(allowSystemAudio)
  const player = createClipPlayer()
  const speech = createSpeechQueue({ isActive, source, target, transcript, playClip: player.play })
  const knowledge = createTrialKnowledge(options)
  const runs = createTrialRuns({
    isActive,
    source,
    target,
    knowledge: knowledge.read,
    transcript,
    capture,
    speech,
  })
  const { state, trouble, model, start, pause } = runs

  /** Coming back to the step, also after a reload, shows what was said before. */
  async function restore(): Promise<void> {
    const stored = readStoredOnboardingSession()
    if (!stored || !isForPair(stored, source(), target())) return
    // Taken before the fetch and asked after it: once it answers false, the fetched session is
    // dropped.
    const isNotStarted = runs.holdStart()
    // Without it the trial simply begins empty.
    const session = await fetchOnboardingSession(stored).catch(() => null)
    // Everything is asked again, because the step may have been left or the languages changed
    // while the answer was on its way.
    if (!session || !isActive() || !isNotStarted() || !isForPair(session, source(), target())) return
    // A session that is still open but has 0 ms left counts as finished too.
    const isFinished = session.closed || session.remainingMs <= 0
    // On a replay a finished session would show only its end, so it is passed over, unless it is
    // the one the transcript already holds.
    if (isFinished && replay && session.id !== transcript.session.value?.id) return
    transcript.adopt(session)
    model.value = session.model
    // A restored trial is never set running; one with time left waits in the paused state.
    runs.enter(isFinished ? 'ended' : 'paused')
  }

  // The pause is not awaited, so the transcript is forgotten while it may still be under way.
  function leaveSession(): void {
    void pause()
    transcript.forget()
  }

  // Words and time belong to one language pair, so a new pair begins idle with the budget reset.
  function followPair(): void {
    leaveSession()
    transcript.resetBudget()
    runs.enter('idle')
  }

  /** Ends the trial for good, before the flow is left. */
  async function finishExperiment(): Promise<void> {
    // Awaited, unlike the other pauses here, so that the session is read only after the run has
    // been paused.
    await pause()
    const stored = readStoredOnboardingSession()
    const session = transcript.session.value ?? stored
    // Forgotten first, so that a late answer about it can't store it as open again.
    transcript.session.value = null
    // A preview reports nothing to the service, but its transcript is still forgotten below.
    if (!preview?.()) {
      await sendExperimentCompletion(session)
      await finishOnboardingSession(session)
      // The stored session can differ from the one on show. With A shown and B stored, completion
      // is sent for A, then both are finished.
      if (stored && stored.id !== session?.id) await finishOnboardingSession(stored)
    }
    transcript.forget()
  }

  function tellEnd(): void {
    const id = transcript.session.value?.id
    // Tells each session's end once. The set of ids lives outside the composable, so mounting the
    // step again doesn't repeat the notice.
    if (state.value !== 'ended' || !isActive() || !id || exhaustedNoticeShown.has(id)) return
    exhaustedNoticeShown.add(id)
    createOnboardingLightMessage(true).info({
      ...ENDED_NOTICE,
      message: onboardingTrialMessage('trial_exhausted'),
    })
  }

  // Immediate, so a step already shown at setup restores at once; sync, so the pause is called the
  // moment the step is hidden. On the first run wasShown is undefined, and a hidden step pauses
  // nothing.
  watch(
    active,
    (isShown, wasShown) => {
      if (isShown) {
        knowledge.noteReviewed()
        void Promise.all([refreshProductTtsCatalog(), restore()])
      } else if (wasShown) void pause()
    },
    { immediate: true, flush: 'sync' },
  )
  // Swapping the languages changes both values in one tick, yet followPair runs once for it.
  watch([source, target], followPair)
  watch(state, tellEnd)
  // Only a user who was there before makes the session be left: from none to a user it stays, from
  // one user to another or to none it goes.
  watch(
    () => auth.userId,
    (_, previous) => previous && leaveSession(),
  )
  onScopeDispose(() => {
    // Set before the pause, so whatever asks isActive during it already gets false.
    isDisposed = true
    void pause()
    player.dispose()
  })

  // The seconds round up: 1 ms left still shows 1, and 0 appears only when nothing is left. The
  // speech members are spread first, so a later key of the same name would win.
  return {
    ...speech.exposed,
    state,
    model,
    message: computed(() => describe(state.value, trouble.value)),
    canRetry: computed(
      () =>
        !['starting', 'ended'].includes(state.value) &&
        trouble.value !== null &&
        isWorthRetrying(trouble.value),
    ),
    paragraphs: transcript.paragraphs,
    remainingMs: transcript.remainingMs,
    secondsLeft: computed(() => Math.ceil(transcript.remainingMs.value / 1000)),
    volume: capture.volume,
    sources: capture.sources,
    start,
    pause,
    toggle: (): void => (state.value === 'running' ? void pause() : start()),
    finishExperiment,
    reviewedPairs: knowledge.reviewedPairs,
    configureSources: runs.configureSources,
    selectMicrophoneDevice: capture.selectMicrophoneDevice,
  }
}

/** Starting and pausing the trial. What was wished for last is done; a run ends before the next one begins. */
import { computed, ref, shallowRef } from 'vue'
import {
  getTrialSession,
  type OnboardingSession,
  type OnboardingTrialLaunch,
  putTrialKnowledge,
  resolveTrial,
  type TrialEvent,
} from '@shared/service/onboarding'
import { createLatest, type IsCurrent } from '@shared/util/latest'
import { reconcile } from '@shared/util/reconcile'
import { plainTimers } from '@shared/util/timers'
import { useAuthStore } from '@/core/account'
import { trackOnboardingTrialStarted } from '@/core/analytics'
import { recordExperiment } from '@/core/flags'
import { useTransRecordStore } from '@/realtime/task'
import { ensureOnboardingUploadConsent } from '../consent/uploadGate'
import type { OnboardingKnowledge } from '../knowledge/keywords'
import { isTrialError, OnboardingTrialError } from '../service/errors'
import { isUnanswered, onboardingRequest, unlessAborted } from '../service/request'
import { fetchOnboardingSession, getOrCreateOnboardingSession } from '../service/session'
import { storeOnboardingSession } from '../service/storedSession'
import type { createTrialCapture } from './capture'
import { openTrialSocket } from './socket'
import type { TrialTranscript } from './transcript'
import type { TrialSources, TrialState } from './types'

export interface RunParts {
  isActive: () => boolean
  source: () => string
  target: () => string
  knowledge: () => OnboardingKnowledge
  transcript: TrialTranscript
  capture: ReturnType<typeof createTrialCapture>
  speech: { enqueue(sentenceId: string): void; stop(): void; forgetHandled(): void }
}

const TELL_AFTER_MS = 6000

interface Condition {
  state: TrialState
  /** Why it doesn't run, when that is not what the person wished. */
  trouble: unknown
}

async function isReachable(session: OnboardingSession, timeoutMs: number): Promise<boolean> {
  try {
    await onboardingRequest(getTrialSession, { session, timeoutMs })
    return true
  } catch (error) {
    return !isUnanswered(error)
  }
}

export function createTrialRuns(parts: RunParts) {
  const { isActive, source, target, knowledge, transcript, capture, speech } = parts
  const auth = useAuthStore()
  const task = useTransRecordStore()
  const model = ref('')
  const condition = shallowRef<Condition>({ state: 'idle', trouble: null })
  /** An answer about the session is dropped once a later start has got a newer one. */
  const starts = createLatest()
  const wishes = reconcile((_wish: void, signal) => run(signal))

  const isAt = (...states: TrialState[]): boolean => states.includes(condition.value.state)
  const isLive = (): boolean => isAt('starting', 'running')

  function enter(state: TrialState, trouble: unknown = null): void {
    condition.value = { state, trouble }
  }

  /** Says so while an answer is late. A start waits for several, each of them patiently. */
  async function answered<Answer>(request: Promise<Answer>): Promise<Answer> {
    const delay = new OnboardingTrialError('no_answer_yet')
    const callOff = plainTimers.after(TELL_AFTER_MS, () => isAt('starting') && enter('starting', delay))
    try {
      const answer = await request
      if (isAt('starting') && condition.value.trouble === delay) enter('starting')
      return answer
    } catch (error) {
      throw isUnanswered(error) ? new OnboardingTrialError('connection_lost') : error
    } finally {
      callOff()
    }
  }

  function silence(): void {
    capture.stop()
    speech.stop()
  }

  function fail(error: unknown): void {
    console.warn('[Onboarding] The trial failed:', error)
    enter(isTrialError(error, 'trial_exhausted') ? 'ended' : 'error', error)
  }

  /** The service has the last word on the transcript and the time that is left. */
  async function refresh(session: OnboardingSession, isLastStart: IsCurrent): Promise<void> {
    const fresh = await fetchOnboardingSession(session).catch(() => null)
    if (!fresh || !isLastStart() || transcript.session.value?.id !== session.id) return
    storeOnboardingSession(fresh)
    transcript.adopt(fresh)
  }

  async function prepare(session: OnboardingSession, signal: AbortSignal): Promise<OnboardingTrialLaunch> {
    if (session.remainingMs <= 0) throw new OnboardingTrialError('trial_exhausted')
    await answered(onboardingRequest(putTrialKnowledge, { session, signal, body: knowledge() }))
    signal.throwIfAborted()
    if (task.taskStatus !== 'idle') throw new OnboardingTrialError('trial_busy')
    await unlessAborted(capture.open(), signal)
    signal.throwIfAborted()
    return answered(onboardingRequest(resolveTrial, { session, signal, body: {} }))
  }

  /** Answers with the word that the service ended it with. */
  function converse(
    launch: OnboardingTrialLaunch,
    session: OnboardingSession,
    signal: AbortSignal,
  ): Promise<string> {
    const isLastStart = starts.hold()

    function hear(samples: Int16Array): void {
      if (socket.send(samples)) return
      void pause()
      enter('paused', new OnboardingTrialError('line_too_slow'))
    }

    async function onEvent(event: TrialEvent): Promise<void> {
      if (event.event === 'ready') return capture.record(hear, () => isAt('starting'))
      // The person may have gone on to another pair while the last words arrive.
      if (transcript.session.value?.id !== session.id) return
      transcript.remainingMs.value = event.data.remainingMs ?? transcript.remainingMs.value
      if (event.event === 'running') {
        enter('running')
        recordExperiment('translation_started')
        trackOnboardingTrialStarted(session.id, auth.user?.id)
      } else if (event.event === 'stopped') {
        void refresh(session, isLastStart)
      } else {
        transcript.take(event)
        const isSpoken = event.event === 'translation' && event.data.result.sentenceEnd && !signal.aborted
        if (isSpoken) speech.enqueue(String(event.data.sentenceId))
      }
    }

    const socket = openTrialSocket(launch, {
      onEvent,
      isReachable: (withinMs) => isReachable(session, withinMs),
    })
    signal.addEventListener('abort', socket.pause, { once: true })
    return socket.ended
  }

  /** From a start to the end of its pause. */
  async function run(signal: AbortSignal): Promise<void> {
    try {
      // Who is still being asked for consent doesn't wait for the service.
      await unlessAborted(ensureOnboardingUploadConsent(false), signal)
      const session = await answered(unlessAborted(getOrCreateOnboardingSession(source(), target()), signal))
      signal.throwIfAborted()
      transcript.adopt(session)
      speech.forgetHandled()
      const launch = await prepare(session, signal)
      signal.throwIfAborted()
      model.value = launch.model
      const code = await converse(launch, session, signal)
      if (code === 'trial_exhausted' && (isAt('paused') || !signal.aborted)) enter('ended')
      else if (!signal.aborted)
        enter('paused', code === 'trial_paused' ? null : new OnboardingTrialError(code))
    } catch (error) {
      if (!signal.aborted) fail(error)
    } finally {
      silence()
    }
  }

  function begin(): void {
    starts.cancel()
    enter('starting')
    void wishes.wish()
  }

  function start(): void {
    if (!isActive() || isLive()) return
    if (task.taskStatus !== 'idle') {
      enter(condition.value.state, new OnboardingTrialError('trial_busy'))
      return
    }
    speech.stop()
    begin()
  }

  /** Resolves when the service has let go of the trial. */
  function pause(): Promise<void> {
    silence()
    if (!isAt('ended')) enter('paused', condition.value.trouble)
    return wishes.cancel()
  }

  /** A trial that runs, or is about to, goes on with the new sources. */
  function configureSources(sources: TrialSources): void {
    silence()
    capture.configure(sources)
    if (isLive()) begin()
  }

  return {
    state: computed(() => condition.value.state),
    trouble: computed(() => condition.value.trouble),
    model,
    enter,
    start,
    pause,
    configureSources,
    holdStart: starts.hold,
  }
}

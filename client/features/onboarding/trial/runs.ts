/** Starting and pausing the trial. A run lasts from a start to the end of its pause; late answers of an older one are dropped. */
import { ref } from 'vue'
import {
  type OnboardingSession,
  putTrialKnowledge,
  resolveTrial,
  type TrialEvent,
} from '@shared/service/onboarding'
import { createLatest, type IsCurrent } from '@shared/util/latest'
import { useAuthStore } from '@/core/account'
import { trackOnboardingTrialStarted } from '@/core/analytics'
import { recordExperiment } from '@/core/flags'
import { useTransRecordStore } from '@/realtime/task'
import type { OnboardingKnowledge } from '../knowledge/keywords'
import { OnboardingTrialError } from '../service/errors'
import { onboardingRequest } from '../service/request'
import { fetchOnboardingSession, getOrCreateOnboardingSession } from '../service/session'
import { storeOnboardingSession } from '../service/storedSession'
import type { createTrialCapture } from './capture'
import { openTrialSocket, type TrialSocket } from './socket'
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

export function createTrialRuns({
  isActive,
  source,
  target,
  knowledge,
  transcript,
  capture,
  speech,
}: RunParts) {
  const auth = useAuthStore()
  const task = useTransRecordStore()
  const state = ref<TrialState>('idle')
  const errorCode = ref('')
  const model = ref('')

  const runs = createLatest()
  /** Raised by starts alone. */
  const starts = createLatest()
  /** A pause or a change of sources overrules a start that was waiting. */
  const wishes = createLatest()
  let socket: TrialSocket | null = null
  let pausing: Promise<void> | null = null
  let isRestart = false
  let wantsRestart = false

  const isLive = (): boolean => state.value === 'starting' || state.value === 'running'

  function silence(): void {
    capture.stop()
    speech.stop()
  }

  function fail(error: unknown): void {
    console.warn('[Onboarding] The trial failed:', error)
    errorCode.value = error instanceof OnboardingTrialError ? error.code : 'trial_unavailable'
    state.value = errorCode.value === 'trial_exhausted' ? 'ended' : 'error'
    silence()
  }

  /** The service has the last word on the transcript and the time that is left. */
  async function refresh(session: OnboardingSession): Promise<void> {
    const isLastStart = starts.hold()
    const fresh = await fetchOnboardingSession(session).catch(() => null)
    if (!fresh || !isLastStart() || transcript.session.value?.id !== session.id) return
    storeOnboardingSession(fresh)
    transcript.adopt(fresh)
  }

  async function onEvent(
    event: TrialEvent,
    session: OnboardingSession,
    captured: AbortSignal,
  ): Promise<void> {
    if (event.event === 'ready') {
      if (captured.aborted) return
      const recording = capture.record(
        (samples) => socket?.send(samples),
        () => state.value === 'starting',
      )
      return recording.catch((error: unknown) => {
        if (!captured.aborted) throw error
      })
    }
    if (event.event === 'running' && pausing) return
    transcript.remainingMs.value = event.data.remainingMs ?? transcript.remainingMs.value
    if (event.event === 'running') {
      state.value = 'running'
      recordExperiment('translation_started')
      trackOnboardingTrialStarted(session.id, auth.user?.id)
    } else if (event.event === 'stopped') {
      const { code } = event.data
      silence()
      if (code !== 'trial_paused') errorCode.value = code
      state.value = code === 'trial_exhausted' ? 'ended' : 'paused'
      void refresh(session)
    } else {
      transcript.take(event)
      const isSpoken = event.event === 'translation' && event.data.result.sentenceEnd && !pausing
      if (isSpoken) speech.enqueue(String(event.data.sentenceId))
    }
  }

  async function launch(isCurrent: IsCurrent): Promise<void> {
    const session = await getOrCreateOnboardingSession(source(), target())
    if (!isCurrent()) return
    transcript.adopt(session)
    speech.forgetHandled()
    if (session.remainingMs <= 0) throw new OnboardingTrialError('trial_exhausted')
    await onboardingRequest(putTrialKnowledge, { session, body: knowledge() })
    if (!isCurrent()) return
    if (task.taskStatus !== 'idle') throw new OnboardingTrialError('trial_busy')
    const captured = await capture.open()
    if (!isCurrent()) return
    const resolved = await onboardingRequest(resolveTrial, { session, body: {} })
    if (!isCurrent()) return
    model.value = resolved.model
    socket = openTrialSocket(resolved, {
      onEvent: (event) => onEvent(event, session, captured),
      onFailure: fail,
      onBacklog() {
        void pause()
        errorCode.value = 'trial_unavailable'
      },
      onClose() {
        silence()
        if (isLive()) state.value = 'paused'
      },
    })
  }

  async function start(asRestart = false): Promise<void> {
    const isStillWished = wishes.hold()
    if (pausing) await pausing
    if (!isStillWished() || !isActive() || isLive()) return
    if (task.taskStatus !== 'idle') {
      errorCode.value = 'trial_busy'
      return
    }
    speech.stop()
    socket?.close()
    socket = null
    starts.cancel()
    const isRun = runs.begin()
    isRestart = asRestart
    errorCode.value = ''
    state.value = 'starting'
    await launch(() => isRun() && isActive()).catch((error: unknown) => isRun() && fail(error))
  }

  function endRun(): void {
    runs.cancel()
    socket = pausing = null
    if (state.value !== 'ended') state.value = 'paused'
  }

  async function suspend(): Promise<void> {
    silence()
    if (socket) await (pausing ??= socket.pause().then(endRun))
    else endRun()
  }

  function pause(): Promise<void> {
    wishes.cancel()
    wantsRestart = false
    return suspend()
  }

  /** A trial that runs goes on with the new sources. */
  async function configureSources(sources: TrialSources): Promise<void> {
    const isLatestWish = wishes.begin()
    wantsRestart ||= !pausing && (state.value === 'running' || (state.value === 'starting' && isRestart))
    await suspend()
    if (!isLatestWish()) return
    capture.configure(sources)
    if (!wantsRestart) return
    wantsRestart = false
    await start(true)
  }

  return { state, errorCode, model, start: () => start(), pause, configureSources, holdStart: starts.hold }
}

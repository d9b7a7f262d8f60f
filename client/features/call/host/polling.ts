/** Until the host answers there is no socket, so the call is asked about again and again. */
import type { CallLinkSession } from '@shared/service/call'
import { createLatest } from '@shared/util/latest'
import { useAuthStore } from '@/core/account'
import { describeFailure } from '@/core/http'
import { watchLineReturn } from '@/core/socket'
import { steadyTimers } from '@/core/timers'
import { callLinkApi } from '../api/callLinkApi'
import { logFailure } from '../api/failures'
import type { Ending } from './ending'
import { type HostState, MAX_FAILED_STARTS } from './state'

const POLL_INTERVAL_MS = 2000
/**
 * A line that comes back answers what was asked on it, but a question that is given up takes its connection along,
 * and another may take long to open. So the first without an answer is left open, with a few newer ones beside it.
 */
const FIRST_POLL_LIMIT_MS = 60_000
const MOST_OPEN_POLLS = 3
/** Without any answer for so long, the host is told that there is no connection. */
const SILENCE_MS = 6000

/** A question about the call leaves a refused sign-in alone. Any ordinary request ends it, and tells the person. */
function checkSignIn(): void {
  useAuthStore()
    .getUserInfo()
    .catch((error: unknown) => logFailure('The sign-in could not be checked', error))
}

/** Undefined when the question has failed, which says nothing about the call. */
export async function askForSession(
  callCode?: string,
  limitMs?: number,
): Promise<CallLinkSession | null | undefined> {
  try {
    return await callLinkApi.getCurrentSession(callCode, limitMs)
  } catch (error) {
    logFailure('The call could not be asked about', error)
    if (describeFailure(error).status === 401) checkSignIn()
    return undefined
  }
}

export const isOver = (answer: CallLinkSession | null | undefined, callCode: string | undefined): boolean =>
  answer !== undefined && (answer === null || answer.callCode !== callCode || answer.status === 'ended')

export function followSession(host: HostState, ending: Ending): void {
  const { runtime, session, starts } = host
  const runs = createLatest()
  let asked = 0
  let applied = 0
  let open = 0
  let callOffSilence = (): void => {}

  function noteAnswer(): void {
    callOffSilence()
    host.isOutOfReach.value = false
    callOffSilence = steadyTimers.after(SILENCE_MS, () => (host.isOutOfReach.value = true))
  }

  /** The start has reached the service, though its answer never came back. */
  function adopt(taskId: number, connectedMs = 0): void {
    runtime.taskId = taskId
    runtime.callStartedAt = Date.now() - Math.max(0, connectedMs)
    host.inviteVisible.value = false
    host.apply('foundActive')
  }

  function apply(answer: CallLinkSession | null | undefined, callCode: string): void {
    if (answer?.callCode === callCode) {
      session.value = answer
      if (answer.guestJoined || answer.guestOnline) host.inviteVisible.value = false
    }
    if (isOver(answer, callCode)) return host.apply('over')
    if (answer?.status === 'active' && answer.taskId) {
      // Without a start of ours, another device of the host's has answered.
      return starts.wasSent ? adopt(answer.taskId, answer.connectedDurationMs) : ending.letGo()
    }
    if (starts.failed >= MAX_FAILED_STARTS) return ending.giveUp()
    if (answer) host.apply(answer.guestOnline ? 'guestCame' : 'guestLeft')
  }

  async function poll(): Promise<void> {
    const callCode = session.value?.callCode ?? ''
    const isCurrent = runs.hold()
    const number = (asked += 1)
    const limitMs = open === 0 ? FIRST_POLL_LIMIT_MS : undefined
    open += 1
    const answer = await askForSession(callCode, limitMs)
    if (!isCurrent()) return
    open -= 1
    if (answer !== undefined) noteAnswer()
    if (number < applied) return
    if (answer !== undefined) applied = number
    apply(answer, callCode)
  }

  host.during(['waiting', 'incoming'], () => {
    open = 0
    noteAnswer()
    const stops = [
      steadyTimers.every(POLL_INTERVAL_MS, () => void (open < MOST_OPEN_POLLS && poll())),
      watchLineReturn(poll),
    ]
    // After a failed start the guest is given a moment, unless it was the last one.
    if (starts.failed === 0 || starts.failed >= MAX_FAILED_STARTS) void poll()
    return () => {
      for (const stop of stops) stop()
      callOffSilence()
      runs.cancel()
    }
  })
}

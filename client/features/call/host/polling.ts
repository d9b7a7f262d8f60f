/** Until the host answers there is no socket, so the call is asked about again and again. */
import type { CallLinkSession } from '@shared/service/call'
import { createLatest } from '@shared/util/latest'
import { callLinkApi } from '../api/callLinkApi'
import { logFailure } from '../api/failures'
import type { Ending } from './ending'
import { type HostState, MAX_FAILED_STARTS } from './state'

const POLL_INTERVAL_MS = 2000

/** Undefined when the question has failed, which says nothing about the call. */
export async function askForSession(callCode?: string): Promise<CallLinkSession | null | undefined> {
  try {
    return await callLinkApi.getCurrentSession(callCode)
  } catch (error) {
    logFailure('The call could not be asked about', error)
    return undefined
  }
}

export const isOver = (answer: CallLinkSession | null | undefined, callCode: string | undefined): boolean =>
  answer !== undefined && (answer === null || answer.callCode !== callCode || answer.status === 'ended')

export function followSession(host: HostState, ending: Ending, recover: () => void): void {
  const { runtime, stage, session, starts } = host
  const runs = createLatest()
  let asked = 0
  let applied = 0

  /** The start has reached the service, though its answer never came back. */
  function adopt(taskId: number, connectedMs = 0): void {
    runtime.taskId = taskId
    runtime.callStartedAt = Date.now() - Math.max(0, connectedMs)
    host.inviteVisible.value = false
    stage.value = 'live'
    recover()
  }

  function apply(answer: CallLinkSession | null | undefined, callCode: string): void {
    if (answer?.callCode === callCode) {
      session.value = answer
      if (answer.guestJoined || answer.guestOnline) host.inviteVisible.value = false
    }
    // What the host's own action is bringing about is left to that action.
    if (host.busyAction.value) return
    if (isOver(answer, callCode)) return ending.end()
    if (starts.wasSent && answer?.status === 'active' && answer.taskId) {
      return adopt(answer.taskId, answer.connectedDurationMs)
    }
    if (starts.failed >= MAX_FAILED_STARTS) return ending.giveUp()
    if (answer) stage.value = answer.guestOnline ? 'incoming' : 'waiting'
  }

  async function poll(): Promise<void> {
    const callCode = session.value?.callCode ?? ''
    const isCurrent = runs.hold()
    const number = (asked += 1)
    const answer = await askForSession(callCode)
    if (!isCurrent() || number < applied) return
    if (answer !== undefined) applied = number
    apply(answer, callCode)
  }

  host.during(['waiting', 'incoming'], () => {
    const timer = setInterval(poll, POLL_INTERVAL_MS)
    // After a failed start the guest is given a moment, unless it was the last one.
    if (starts.failed === 0 || starts.failed >= MAX_FAILED_STARTS) void poll()
    return () => {
      clearInterval(timer)
      runs.cancel()
    }
  })
}

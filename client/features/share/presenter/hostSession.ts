/** The share of the presenter's running task: created at its owner, kept fresh, and forgotten with the task. */
import { onScopeDispose, ref, shallowRef } from 'vue'
import type { SpeechShareSession } from '@shared/service/share'
import { isSameId } from '@/core/account'
import { isSpeechShareReleaseEnabled } from '@/realtime/catalogue'
import {
  clearSpeechShareOwnerEndpoints,
  getSpeechShareOwnerApiBase,
  INVALID_OWNER_ENDPOINT,
  setSpeechShareOwnerEndpoints,
} from '@/realtime/launch'
import type { TaskId } from '@/realtime/task'
import { isTrustedOwner } from '../api/shareRules'
import { speechShareApi } from '../api/speechShareApi'

export const SPEECH_SHARE_POLL_INTERVAL_MS = 5000

export interface HostSessionOptions {
  currentTaskId(): TaskId | null
  /** The service was asked for the share, and has named this one. */
  onRead(session: SpeechShareSession): void
  /** The presenter has ended the task, and the service is being told. The share goes with its answer. */
  isEnding(): boolean
  /** The share that was held is gone at the service. */
  onVanished(): void
}

function adoptOwner({ apiBaseUrl, wsBaseUrl }: SpeechShareSession): void {
  if (!apiBaseUrl || !wsBaseUrl) return
  if (isTrustedOwner(apiBaseUrl, wsBaseUrl)) setSpeechShareOwnerEndpoints({ apiBaseUrl, wsBaseUrl })
  else console.error(`[SpeechShareHost] ${INVALID_OWNER_ENDPOINT}`)
}

/** Without what only its presenter is told, which would soon be of another time. Null when it has timed out. */
async function lookAsViewer(
  { shareCode, hostTaskId, langPairs }: SpeechShareSession,
  ownerBase: string,
): Promise<SpeechShareSession | null> {
  const seen = await speechShareApi.getPublicSession(shareCode, ownerBase)
  if (seen?.closeReason === 'suspend_timeout') return null
  const { status = 'closed', viewerCount, viewerPeak } = seen ?? {}
  return { shareCode, hostTaskId, apiBaseUrl: ownerBase, langPairs, status, viewerCount, viewerPeak }
}

export function createHostSession(options: HostSessionOptions) {
  const session = shallowRef<SpeechShareSession | null>(null)
  const loading = ref(false)
  let timer: ReturnType<typeof setInterval> | undefined
  /** Raised whenever a share comes or goes. */
  let generation = 0
  let asked = 0
  let answered = 0
  /** Another tab has the user's newest share, or had it last. */
  let isOlder = false

  /** A test for after a wait: the same task still runs, with the same share. */
  function holdShare(): () => boolean {
    const [held, taskId] = [generation, options.currentTaskId()]
    return () => held === generation && taskId === options.currentTaskId()
  }

  const isOfTask = ({ hostTaskId }: SpeechShareSession, taskId: TaskId | null): boolean =>
    hostTaskId == null || isSameId(hostTaskId, taskId)

  /** The share of another tab goes on there. */
  function hold(next: SpeechShareSession): void {
    if (!isOfTask(next, options.currentTaskId())) return
    if (next.shareCode !== session.value?.shareCode) generation += 1
    session.value = next
    adoptOwner(next)
    startPolling()
  }

  function forget(): void {
    generation += 1
    session.value = null
    stopPolling()
    clearSpeechShareOwnerEndpoints()
  }

  /** A failed resume forgets the owner, but the share still says where it lives. */
  const findOwner = (): string => getSpeechShareOwnerApiBase() || session.value?.apiBaseUrl || ''

  /**
   * The service answers with the user's newest share, and with none once that has ended. When it was another tab's,
   * ours is only looked at: a service that keeps one share for each user would close the other's if it were asked for
   * ours again.
   */
  async function ask(ownerBase: string): Promise<SpeechShareSession | null> {
    const [held, taskId] = [session.value, options.currentTaskId()]
    const current = await speechShareApi.getCurrentSession(ownerBase)
    if (current) isOlder = !isOfTask(current, taskId)
    return held && isOlder ? lookAsViewer(held, ownerBase) : current
  }

  async function read(): Promise<void> {
    const ownerBase = findOwner()
    if (!ownerBase) return
    const isSameShare = holdShare()
    const question = ++asked
    const answer = await ask(ownerBase)
    if (!isSameShare() || question < answered) return
    answered = question
    if (answer) {
      hold(answer)
      options.onRead(answer)
    } else if (session.value && !options.isEnding()) {
      options.onVanished()
      forget()
    }
  }

  function startPolling(): void {
    if (!isSpeechShareReleaseEnabled()) return
    timer ??= setInterval(() => {
      read().catch((error: unknown) => console.debug('[SpeechShareHost] left to the next poll:', error))
    }, SPEECH_SHARE_POLL_INTERVAL_MS)
  }

  function stopPolling(): void {
    clearInterval(timer)
    timer = undefined
  }

  async function fetchCurrentSession(): Promise<SpeechShareSession | null> {
    if (isSpeechShareReleaseEnabled()) await read()
    else forget()
    return session.value
  }

  /** Null also when the task has ended meanwhile. */
  async function create(): Promise<SpeechShareSession | null> {
    const [taskId, ownerBase] = [options.currentTaskId(), getSpeechShareOwnerApiBase()]
    if (taskId === null || !ownerBase) return null
    const isSameShare = holdShare()
    loading.value = true
    try {
      const created = await speechShareApi.createOrGetSession({ taskId }, ownerBase)
      if (isSameShare()) hold(created)
      return session.value
    } finally {
      loading.value = false
    }
  }

  async function closeCurrentSession(): Promise<void> {
    const [ownerBase, taskId] = [findOwner(), options.currentTaskId()]
    loading.value = true
    forget()
    try {
      const current = ownerBase && (await speechShareApi.getCurrentSession(ownerBase))
      if (current && isOfTask(current, taskId)) await speechShareApi.closeCurrentSession(ownerBase)
    } catch (error) {
      console.warn('[SpeechShareHost] the share could not be closed:', error)
    }
    loading.value = false
  }

  onScopeDispose(stopPolling)
  return {
    session,
    loading,
    create,
    forget,
    fetchCurrentSession,
    closeCurrentSession,
    startPolling,
    stopPolling,
  }
}

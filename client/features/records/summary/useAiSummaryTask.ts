/** Has the service write the summary of a record, and keeps the text as it streams in. */
import * as v from 'valibot'
import { onScopeDispose, ref, watch } from 'vue'
import {
  SUMMARY_SOCKET_PATH,
  summaryResult,
  type SummaryStart,
  summaryStopAnswer,
} from '@shared/service/summary'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { getCurrentWsBaseUrl } from '@/core/region'
import { toast } from '@/kit/toast'
import { type MessageKey, t } from '@/locales'
import { TransError, TransErrorType } from '@/realtime/notices'
import { WsAction } from '@shared/service/socketActions'
import { useWebsocket } from '@/realtime/line'
import { resolveAiSummaryErrorText } from './summaryErrors'
import { DEFAULT_SUMMARY_LANGUAGE } from './summaryLanguages'

/**
 * 'starting' lasts from the request to the service's answer, 'stopping' from the stop request to
 * its answer. Only 'idle' lets a new task start.
 */
export type AiSummaryStatus = 'idle' | 'starting' | 'running' | 'stopping'

const failure = (type: TransErrorType, key: MessageKey): TransError => new TransError(type, t(key))

/** It carries the access token: never log it. */
function summarySocketUrl(): string {
  const { isEnterpriseContext, currentEnterpriseAccountId: accountId } = useAccountContextStore()
  const workspace = isEnterpriseContext && accountId ? `&enterpriseAccountId=${accountId}` : ''
  return `${getCurrentWsBaseUrl()}${SUMMARY_SOCKET_PATH}?token=${useAuthStore().token ?? ''}${workspace}`
}

export function useAiSummaryTask() {
  const socket = useWebsocket()
  const taskStatus = ref<AiSummaryStatus>('idle')
  const taskId = ref<number | null>(null)
  const aiResult = ref('')
  const currentLang = ref(DEFAULT_SUMMARY_LANGUAGE)
  /** False for a text that an error or a lost connection cut off. */
  const isFinished = ref(false)
  // Set only when the connection drops during a task. A connection that couldn't be opened is
  // reported by the error that connect throws.
  const hasLostLine = ref(false)

  // The promise of startTransTaskAndWait while it is open. A caller of startTransTask alone has
  // none, and then becomeIdle changes just the status.
  let waiter: { resolve(): void; reject(error: Error): void } | undefined
  let onStopped: (() => unknown) | undefined
  let isConnecting = false

  // The one place that settles the waiter: with an error it rejects, without one it resolves. The
  // waiter is dropped afterwards, so a later end of the same task, such as a closed socket after
  // FINISH, can't settle it again.
  function becomeIdle(error?: Error): void {
    taskStatus.value = 'idle'
    if (error) waiter?.reject(error)
    else waiter?.resolve()
    waiter = undefined
  }

  function fail(error: unknown): void {
    const text = resolveAiSummaryErrorText(error)
    console.error('[AiSummary]', error)
    becomeIdle(new Error(text))
    toast.error(text)
  }

  // An answer counts only while a stop is pending, so any other is shown as an error. The status
  // becomes idle before the callback runs, because the callback may look at it: the record's
  // reload drops the streamed text only when the task is idle.
  function takeStopAnswer(data: unknown): void {
    const { status } = v.parse(summaryStopAnswer, data)
    if (status !== 'idle' || taskStatus.value !== 'stopping')
      return fail(`Stop error, wrong status ${status}`)
    becomeIdle()
    void onStopped?.()
    toast.success(t('aiSummary.stopSuccess'))
  }

  /** Closing the socket drops its handlers, so every start sets them anew. */
  function listen(): void {
    socket.on(WsAction.START_RESPONSE, () => {
      taskStatus.value = 'running'
      toast.success(t('aiSummary.startSummary'))
    })
    // Each result replaces the text and isn't added to it.
    socket.on(WsAction.AI_RESULT, (data) => (aiResult.value = v.parse(summaryResult, data).text))
    socket.on(WsAction.FINISH, () => {
      isFinished.value = true
      becomeIdle()
      toast.success(t('aiSummary.completed'))
    })
    socket.on(WsAction.STOP_RESPONSE, takeStopAnswer)
    socket.on(WsAction.ERROR, fail)
  }

  watch(
    socket.isConnected,
    (isConnected) => {
      // Opening a new connection may close the one before, which is no loss. Without the check for
      // isConnecting, that would end the task that is just starting. The watcher runs
      // synchronously, so it still sees the flag as it was at the moment of the change.
      if (isConnected || isConnecting) return
      // The pane itself says so.
      hasLostLine.value = taskStatus.value !== 'idle'
      becomeIdle(new Error(t('aiSummary.connectionFailed')))
    },
    { flush: 'sync' },
  )

  // A text given here stays until the first result replaces it.
  function init(id: number, text = '', language = DEFAULT_SUMMARY_LANGUAGE): void {
    taskId.value = id
    aiResult.value = text
    currentLang.value = language
  }

  async function connect(): Promise<void> {
    isConnecting = true
    try {
      await socket.connect(summarySocketUrl())
    } catch (error) {
      // Only the status is reset here. A waiter is cleared by startTransTaskAndWait, which catches
      // the error thrown below.
      taskStatus.value = 'idle'
      console.warn('[AiSummary] not connected:', error instanceof Error ? error.message : 'unknown')
      throw error instanceof TransError
        ? error
        : failure(TransErrorType.UNKNOWN_ERROR, 'aiSummary.startTaskFailed')
    } finally {
      isConnecting = false
    }
  }

  /** Resolves once the request is sent. */
  async function startTransTask(language?: string): Promise<void> {
    if (!useAuthStore().isAuthenticated) throw failure(TransErrorType.AUTH_ERROR, 'auth.pleaseLoginFirst')
    if (taskStatus.value !== 'idle') throw failure(TransErrorType.STATE_ERROR, 'aiSummary.taskRunning')
    if (language) currentLang.value = language
    // Set before the first await, so that a second call is refused by the check above while this
    // one is still connecting.
    taskStatus.value = 'starting'
    isFinished.value = hasLostLine.value = false
    await connect()
    // The handlers stand before START is sent, so no answer can come too early for them.
    listen()
    const start: SummaryStart = { taskId: taskId.value, lang: currentLang.value }
    if (socket.send<WsAction>(WsAction.START, start)) return
    const error = failure(TransErrorType.NETWORK_ERROR, 'aiSummary.startTaskFailed')
    // Idle first, then the disconnect: the watcher then finds no task running and doesn't report a
    // lost line.
    becomeIdle(error)
    socket.disconnect('summary_not_started')
    throw error
  }

  /** Resolves when the summary is finished, or stopped on request. */
  function startTransTaskAndWait(language?: string): Promise<void> {
    if (waiter) return Promise.reject(failure(TransErrorType.STATE_ERROR, 'aiSummary.taskRunning'))
    return new Promise((resolve, reject) => {
      // A start that fails clears the waiter only if it is still its own, since becomeIdle may
      // have cleared it and another call may have set the next. A second reject of the same
      // promise does nothing.
      const own = (waiter = { resolve, reject })
      startTransTask(language).catch((error: unknown) => {
        if (waiter === own) waiter = undefined
        reject(error)
      })
    })
  }

  async function stopTransTask(): Promise<true> {
    if (taskStatus.value === 'idle') return true
    // Set before sending, because takeStopAnswer accepts an answer only in this status.
    taskStatus.value = 'stopping'
    if (socket.send(WsAction.STOP)) return true
    taskStatus.value = 'running'
    throw failure(TransErrorType.NETWORK_ERROR, 'aiSummary.stopTaskFailed')
  }

  function disconnectAndClear(): void {
    // A pending waiter is rejected, so nobody waits for a summary that can't come any more. Being
    // idle before the socket closes also keeps hasLostLine false.
    becomeIdle(new Error(t('aiSummary.connectionFailed')))
    socket.disconnect('summary_cleared')
    taskId.value = null
    aiResult.value = ''
  }
  onScopeDispose(disconnectAndClear)

  return {
    taskStatus,
    taskId,
    aiResult,
    currentLang,
    isFinished,
    hasLostLine,
    init,
    startTransTask,
    startTransTaskAndWait,
    stopTransTask,
    setOnTaskStopped: (callback: () => unknown): void => void (onStopped = callback),
    disconnectAndClear,
  }
}

/*
 * Ties the events of the service to one task and turns them into a single notice, a learning flag
 * and verdicts on learned keywords. `prepareActivation` starts to buffer, `activate` ends that and
 * replays what came in, and `suspend` and `endInteraction` stop the flow in different ways.
 * Snapshots pass through `receiveSnapshot`, which drops foreign and older ones before they reach
 * the countdown or the cooldown. Answers to verdicts take the same way, once the list of keywords
 * is updated.
 */
import { defineStore } from 'pinia'
import { computed, onScopeDispose, ref, watch } from 'vue'
import type {
  KeywordAddedEvent,
  KeywordAppliedEvent,
  KeywordAssistantSnapshot,
} from '@shared/service/assistant'
import { isSameId, useAccountContextStore, useAuthStore } from '@/core/account'
import type { TaskId } from '@/realtime/task'
import { useAiConfigStore } from '../config/store'
import { createAnchors } from './anchors'
import { APPLIED_NOTICE_MS, createAppliedNotice } from './appliedNotice'
import { createPendingKeyword } from './pendingKeyword'
import { createRuntimeKeywords } from './runtimeKeywords'

/** The latest of each kind that arrived between the answer to a start or resume and the first sound. */
interface Buffered {
  ready?: KeywordAssistantSnapshot
  added?: KeywordAddedEvent
  applied?: KeywordAppliedEvent
}

/** Follows what the service learns and applies during the current task. */
export const useKeywordAssistantStore = defineStore('keywordAssistant', () => {
  const auth = useAuthStore()
  const account = useAccountContextStore()
  const config = useAiConfigStore()

  const taskId = ref<TaskId | null>(null)
  const running = ref(false)
  const connected = ref(false)
  const isLearningAvailable = ref(false)
  // These three aren't reactive, as no computed value or watcher reads them.
  let isBuffering = false
  let buffered: Buffered = {}
  let lastServerTime = 0

  const anchors = createAnchors()
  const runtime = createRuntimeKeywords()
  const applied = createAppliedNotice()
  const keyword = createPendingKeyword({
    taskId: () => taskId.value,
    isRunning: () => running.value,
    isConnected: () => connected.value,
    isLearningOn: () => config.keywordLearningEnabled,
    onTick: anchors.selectAnchor,
    onAnswer(record) {
      config.applyKeywords(record)
      receiveSnapshot(record.assistantState)
    },
  })
  const { pending, failed } = keyword.exposed
  const isOwn = (id: TaskId): boolean => isSameId(taskId.value, id)

  function receiveSnapshot(snapshot?: KeywordAssistantSnapshot): void {
    // Equal times pass, so of two snapshots from the same moment the one that arrives later wins.
    if (!snapshot || !isOwn(snapshot.taskId) || snapshot.serverNow < lastServerTime) return
    lastServerTime = snapshot.serverNow
    isLearningAvailable.value = snapshot.learningAvailable
    applied.coolDown(snapshot)
    // A new keyword takes the place of an applied notice on display, whose cooldown goes on.
    if (keyword.receive(snapshot)) applied.hide()
  }

  function receiveReady(snapshot?: KeywordAssistantSnapshot, connectionId?: string | null): void {
    if (!snapshot || !isOwn(snapshot.taskId)) return
    // Without a connection id any ready snapshot of the task is accepted; with one, only that
    // connection's own.
    if (connectionId && snapshot.clientConnectionId !== connectionId) return
    if (isBuffering) buffered.ready = snapshot
    else if (running.value && connected.value) receiveSnapshot(snapshot)
  }

  function receiveAdded(event?: KeywordAddedEvent): void {
    if (!event || !isOwn(event.taskId)) return
    if (isBuffering) {
      buffered.added = event
      return
    }
    receiveSnapshot(event.assistantState)
    // The new keyword is shown without waiting for the list, and a failed refresh is only logged.
    config.refreshKeywords().catch((error) => console.warn('[KeywordAssistant] The list is stale:', error))
  }

  // The order matters: buffering is checked before the running and connected flags, which may be
  // off in that phase, so the event is kept for the replay and not skipped.
  function findSkipReason(event: KeywordAppliedEvent): string | undefined {
    if (!isOwn(event.taskId)) return 'task-mismatch'
    if (isBuffering) return 'restoring'
    if (!running.value) return 'not-running'
    if (!connected.value) return 'disconnected'
    if (pending.value) return 'added-pending'
    return applied.cooldownMs() > 0 ? 'cooldown' : undefined
  }

  function receiveApplied(event?: KeywordAppliedEvent): void {
    if (!event) return
    const reason = findSkipReason(event)
    if (reason === 'restoring') buffered.applied = event
    if (!reason) applied.show(event)
    const outcome = reason ? (reason === 'restoring' ? 'buffered' : 'skipped') : 'accepted'
    console.info(`[KeywordAssistant] applied.${outcome}`, {
      taskId: event.taskId,
      eventId: event.eventId,
      ...(reason ? { activeTaskId: taskId.value, reason } : { durationMs: APPLIED_NOTICE_MS }),
      cooldownRemainingMs: applied.cooldownMs(),
    })
  }

  function follow(id: TaskId): void {
    // The same task keeps its pending keyword and its cooldown across a reconnect; another task
    // starts empty.
    if (!isOwn(id)) reset()
    taskId.value = id
  }

  function prepareActivation(id: TaskId): void {
    follow(id)
    isBuffering = true
    connected.value = false
    isLearningAvailable.value = false
    // Added and applied events stay in the buffer, even when the preparation is repeated for the
    // same task.
    buffered.ready = undefined
    // Another server may have taken over, with a clock of its own.
    lastServerTime = 0
  }

  function activate(id: TaskId, snapshot?: KeywordAssistantSnapshot): void {
    follow(id)
    running.value = true
    connected.value = true
    // The buffer is taken and buffering ended before the replay, or the replayed events would only
    // be stored again.
    const waiting = buffered
    buffered = {}
    isBuffering = false
    receiveSnapshot(snapshot)
    receiveSnapshot(waiting.ready)
    receiveAdded(waiting.added)
    // Comes last, so that a keyword made pending just above goes before the applied notice.
    receiveApplied(waiting.applied)
  }

  function interrupt(): void {
    isBuffering = false
    buffered.ready = undefined
    isLearningAvailable.value = false
    applied.hide()
  }

  /** The connection is gone: a pending keyword waits for its return. */
  function suspend(): void {
    interrupt()
    // `tick` asks for this flag, so the countdown stands still with its remaining time kept.
    connected.value = false
  }

  /** The user paused or ended: a pending keyword is kept. */
  function endInteraction(): void {
    interrupt()
    running.value = false
    // `save` sends nothing without a task id, so `taskId` must still be set here.
    keyword.keepUnlessEditing()
  }

  function reset(): void {
    suspend()
    buffered = {}
    lastServerTime = 0
    taskId.value = null
    running.value = false
    keyword.reset()
    applied.reset()
  }

  function forgetAccount(): void {
    // `reset` also runs at a change of task, which the accepted keywords must outlive, so they are
    // dropped only here.
    runtime.forget()
    reset()
  }
  // Synchronous, so that an answer arriving right after the change already finds its verdict
  // cancelled.
  watch([() => auth.identityKey, () => String(account.currentEnterpriseAccountId)], forgetAccount, {
    flush: 'sync',
  })
  watch(
    () => config.keywordLearningEnabled,
    (isOn) => isOn || keyword.keepUnlessEditing(),
  )
  onScopeDispose(reset)

  return {
    taskId,
    running,
    connected,
    notice: computed(() => {
      // A failed verdict takes the notice down while the keyword stays pending, ready for the next
      // attempt.
      if (pending.value && !failed.value) return 'added'
      return applied.isShown.value ? 'applied' : undefined
    }),
    learning: computed(
      () => running.value && connected.value && config.keywordLearningEnabled && isLearningAvailable.value,
    ),
    ...anchors,
    ...runtime.exposed,
    ...keyword.exposed,
    prepareActivation,
    activate,
    receiveReady,
    receiveSnapshot,
    receiveAdded,
    receiveApplied,
    suspend,
    endInteraction,
    reset,
  }
})

/*
 * Keeps the user's personalization view up to date, sends changes to it and decides when its
 * growth deserves a notice. Loads and changes both hand their result to `apply` and share
 * `answers`, which tells them whether an answer still counts when it arrives. A completed task
 * begins a polling round that calls `refresh`; the end of a load re-arms that round unless it is
 * over. Watchers, listeners and the first load begin with `start`, whose returned function takes
 * them down and resets the state.
 */
import { useEventListener } from '@vueuse/core'
import { defineStore } from 'pinia'
import { computed, effectScope, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { createLatest } from '@shared/util/latest'
import { fieldsOf } from '@shared/util/record'
import { isSameId, useAuthStore } from '@/core/account'
import { describeFailure } from '@/core/http'
import type { TaskId } from '@/realtime/task'
import { personalizationApi as api, type PersonalizationView } from '../api/personalizationApi'
import { useKeywordAssistantStore } from '../live/store'
import { createPolling } from './polling'
import { createUpdateNotice } from './updateNotice'

type ChangeKind = 'primary' | 'context' | 'clear'

const SIGNED_OUT_CODES: unknown[] = [401, 5010, 5013]

/**
 * The code in the response body is a fallback for a failure described without a business code. The
 * list is compared strictly, so a body with the text '5013' does not match.
 */
function isSignedOut(error: unknown): boolean {
  const { status, businessCode } = describeFailure(error)
  const body = fieldsOf(fieldsOf(fieldsOf(error).response).data)
  return status === 401 || SIGNED_OUT_CODES.includes(businessCode ?? body.code)
}

/** The memory that the service keeps of the user, and its two switches. No failure here shows a toast. */
export const usePersonalizationStore = defineStore('personalization', () => {
  const auth = useAuthStore()
  const keywords = useKeywordAssistantStore()

  const view = shallowRef<PersonalizationView | null>(null)
  const available = ref(true)
  const error = ref(false)
  const pendingKind = ref<ChangeKind | null>(null)
  const runningLoad = shallowRef<Promise<void>>()
  const answers = createLatest()
  // Undefined means that there is nothing to compare with: the next load is applied without a
  // notice.
  let seenVersion: number | undefined
  let isBlocked = false
  let lastTask: TaskId | null = null
  let stop: (() => void) | undefined

  // True as long as there is no view. `onTaskCompleted` therefore asks the view itself, so that an
  // unknown state begins no polling.
  const enabled = computed(() => view.value?.enabled ?? true)
  const includeInContext = computed(() => view.value?.includeInContext === true)
  const pauseKeepsHistory = computed(() => view.value?.capabilities?.pauseKeepsHistory === true)

  const mayLoad = (): boolean =>
    !isBlocked && auth.isAuthenticated && auth.user !== null && !document.hidden && navigator.onLine
  const polling = createPolling({ mayLoad, load: refresh })
  const updates = createUpdateNotice({
    mayShow: () => !keywords.notice && mayLoad() && enabled.value,
    displaySeconds: () => view.value?.displaySeconds,
  })

  function apply(next: PersonalizationView): void {
    available.value = true
    view.value = next
    seenVersion = next.learningEventVersion
    if (enabled.value) return
    polling.stop()
    updates.clear()
  }

  function dropView(): void {
    view.value = null
    seenVersion = undefined
    updates.clear()
  }

  // A refused sign-in ends the polling and blocks loads until `retry` or `reset`. After another
  // failure the round lives on and asks again after a longer wait.
  function becomeUnavailable(failure: unknown): void {
    available.value = false
    dropView()
    isBlocked = isSignedOut(failure)
    if (isBlocked) polling.stop()
  }

  async function load(): Promise<void> {
    const isCurrent = answers.hold()
    const reportVersion = polling.expectVersion()
    try {
      const next = await api.get()
      if (!isCurrent()) return
      // Has to come before `apply`, which overwrites `seenVersion`. Going from 1 to 2 counts as
      // growth; a missing version counts as 0.
      const hasGrown = seenVersion !== undefined && (next.learningEventVersion ?? 0) > seenVersion
      apply(next)
      error.value = false
      reportVersion(next.learningEventVersion)
      if (hasGrown && enabled.value) updates.announce()
    } catch (failure) {
      if (!isCurrent()) return
      console.warn('[Personalization] Not loaded:', failure)
      polling.noteFailure()
      becomeUnavailable(failure)
    } finally {
      // Cleared before `refresh` is called, which would otherwise take this load for a running one
      // and wait for the very promise that waits for it.
      runningLoad.value = undefined
      // An answer overtaken by a change, another user or a change of presence was thrown away, so
      // the view is asked for again, unless the store has been stopped.
      if (stop && !isCurrent()) await refresh()
      else polling.schedule()
    }
  }

  /** Resolves when the load has ended, whoever began it. */
  async function refresh(): Promise<void> {
    // Re-arming the timer keeps a polling round alive when its load could not be made.
    if (runningLoad.value || pendingKind.value || !mayLoad()) polling.schedule()
    else runningLoad.value = load()
    await runningLoad.value
  }

  /** Somebody asks for it, so an earlier refusal no longer counts. */
  function retry(): Promise<void> {
    isBlocked = false
    return refresh()
  }

  // True means that the answer was applied. False covers a change already pending, nobody signed
  // in, a failure, and an answer overtaken by a reset.
  async function change(kind: ChangeKind, send: () => Promise<PersonalizationView>): Promise<boolean> {
    if (pendingKind.value || !auth.isAuthenticated) return false
    polling.stop()
    updates.clear()
    const isCurrent = answers.begin()
    pendingKind.value = kind
    error.value = false
    try {
      const next = await send()
      if (isCurrent()) apply(next)
      return isCurrent()
    } catch (failure) {
      if (!isCurrent()) return false
      console.warn('[Personalization] Not saved:', failure)
      error.value = true
      if (isSignedOut(failure)) becomeUnavailable(failure)
      return false
    } finally {
      // After a reset the field is already cleared and may belong to a newer change, so an
      // overtaken one leaves it alone.
      if (isCurrent()) pendingKind.value = null
    }
  }

  async function setGenerationEnabled(isOn: boolean): Promise<boolean> {
    return pauseKeepsHistory.value && available.value && change('primary', () => api.patch({ enabled: isOn }))
  }

  // The ids may be 7 on one side and '7' on the other, hence `isSameId`. A repeated report of the
  // latest task does not extend the three minutes.
  function onTaskCompleted(taskId: TaskId, userId: number | null): void {
    const isOwn = isSameId(userId, auth.user?.id)
    if (!stop || !isOwn || !view.value?.enabled || isSameId(lastTask, taskId)) return
    lastTask = taskId
    polling.begin(view.value.learningEventVersion)
  }

  function reset(): void {
    answers.cancel()
    polling.stop()
    dropView()
    lastTask = null
    isBlocked = false
    available.value = true
    pendingKind.value = null
    error.value = false
  }

  function followUser(): void {
    reset()
    // The new account's record and workspace are put in place right after its credentials.
    queueMicrotask(() => stop && void refresh())
  }

  /** What was learned while the page was hidden or offline is not announced. */
  function followPresence(): void {
    // Cancelling during a change would make its answer stale, and `pendingKind` would then stay
    // set and block later changes.
    if (!pendingKind.value) answers.cancel()
    seenVersion = undefined
    updates.clear()
    void refresh()
  }

  function start(): () => void {
    if (stop) return stop
    // Detached, so the watchers outlive the component that happens to call `start`.
    const scope = effectScope(true)
    stop = () => {
      stop = undefined
      scope.stop()
      reset()
    }
    scope.run(() => {
      // Synchronous, so that the former user's view is gone before other code can read it under
      // the new identity.
      watch([() => auth.identityKey, () => auth.user?.id], followUser, { flush: 'sync' })
      watch(() => Boolean(keywords.notice), updates.reconsider)
      useEventListener(document, 'visibilitychange', followPresence)
      useEventListener(window, ['online', 'offline'], followPresence)
    })
    void refresh()
    return stop
  }
  onScopeDispose(() => stop?.())

  return {
    view,
    enabled,
    includeInContext,
    pauseKeepsHistory,
    contextEnabled: computed(
      () => includeInContext.value && (pauseKeepsHistory.value || view.value?.enabled === true),
    ),
    available,
    pending: computed(() => pendingKind.value !== null),
    primaryPending: computed(() => pendingKind.value === 'primary'),
    contextPending: computed(() => pendingKind.value === 'context'),
    loading: computed(() => runningLoad.value !== undefined && view.value === null),
    error,
    notice: updates.notice,
    start,
    refresh,
    retry,
    onTaskCompleted,
    setGenerationEnabled,
    enable: () => change('primary', () => api.patch({ enabled: true })),
    disableAndDelete: () => change('primary', api.disableAndDelete),
    setIncludeInContext: (isOn: boolean) => change('context', () => api.patch({ includeInContext: isOn })),
    clear: () => change('clear', api.clear),
  }
})

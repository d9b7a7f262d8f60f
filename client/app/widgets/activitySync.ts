/** Mirrors the running task in the Live Activity on the lock screen. */
import { ref, watch } from 'vue'
import { useAuthStore } from '@/core/account'
import { isNativeFeatureSupported, NATIVE_FEATURE } from '@/core/platform'
import { type TaskId, type TaskStatus, useTransRecordStore } from '@/realtime/task'
import { readAccountScope } from './accountScope'
import {
  type ControlledTask,
  createTranslationActivityControlHandler,
  waitForTranslationActivityControl,
} from './activityControl'
import {
  type ActivityUpdate,
  noteFailure,
  type TranslationActivityState,
  WIDGET_LANGUAGE_SYNCED_EVENT,
  type WidgetPlugin,
  widgetPlugin,
} from './plugin'

/**
 * A status without an entry, such as `stopping`, leaves the activity unchanged.
 */
const PHASES: Partial<Record<TaskStatus, TranslationActivityState['phase']>> = {
  running: 'translating',
  pausing: 'pausing',
  paused: 'paused',
  resuming: 'resuming',
}

let isStarted = false

/** Between the tries of a reconnection the status is `paused`, but the task goes on by itself. */
const statusOf = ({ taskStatus, staysPaused }: ReturnType<typeof useTransRecordStore>): TaskStatus =>
  taskStatus === 'paused' && !staysPaused ? 'resuming' : taskStatus

/** Null ends the activity; undefined leaves it as it is. */
export function translationActivityState(
  taskId: TaskId | null,
  status: TaskStatus,
  elapsedSeconds: number,
  now: number,
): Omit<TranslationActivityState, 'sessionID' | 'controlsAvailable'> | null | undefined {
  if (status === 'idle') return null
  const phase = PHASES[status]
  // `Number(null)` is 0, so a missing ID fails the second check.
  const hasId = Number.isSafeInteger(Number(taskId)) && Number(taskId) > 0
  if (!phase || !hasId || !Number.isFinite(elapsedSeconds) || elapsedSeconds < 0) return undefined
  return { taskID: String(taskId), phase, elapsedSeconds, anchorDate: now }
}

/**
 * Holds the state behind the activity. `update` sends it to the shell, and `read` shows the same
 * state to the handler of the buttons, so both agree on session, task and status.
 */
function createActivity(plugin: WidgetPlugin) {
  const task = useTransRecordStore()
  const auth = useAuthStore()
  // This and `sessionID` are refs because the wait for a button's effect watches `read`: a change
  // of account has to end that wait.
  const sessionID = ref('')
  /** A task that ran when the account changed is not the new account's to see. */
  const suppressedTaskId = ref<TaskId | null>(null)
  let scope: string | null = null
  let controlsAvailable = false
  let sending: Promise<unknown> = Promise.resolve()

  function send(payload: ActivityUpdate): void {
    // Chained, so updates reach the shell in the order they were made. The catch keeps one failure
    // from blocking those after it.
    sending = sending.then(() => plugin.syncTranslationActivity?.(payload)).catch(noteFailure)
  }

  function followAccount(): void {
    const current = readAccountScope()
    if (current === scope) return
    // On the first run `scope` is still null and nothing is suppressed. If the account changes
    // while task 5 is current, 5 stays hidden until another ID takes its place.
    if (scope !== null) suppressedTaskId.value = task.currentTaskId
    scope = current
    // Presses that carry the previous account's session no longer match.
    sessionID.value = crypto.randomUUID()
    send({ activity: null, clear: true })
  }

  function update(): void {
    // Has to come first: it may renew the session and suppress the task that the lines below would
    // send.
    followAccount()
    if (!scope) return
    if (task.currentTaskId !== suppressedTaskId.value) suppressedTaskId.value = null
    if (suppressedTaskId.value !== null) return
    const { currentTaskId, totalElapsedTime } = task
    const state = translationActivityState(currentTaskId, statusOf(task), totalElapsedTime, Date.now())
    if (state === undefined) return
    // A null state stays null and ends the activity, while an object gets the session and the
    // buttons' state.
    send({ activity: state && { ...state, sessionID: sessionID.value, controlsAvailable } })
  }

  return {
    update,
    // Called once the listener is in place, so the activity offers no buttons that nobody would
    // answer.
    showControls(): void {
      controlsAvailable = true
      update()
    },
    // Evaluated at each call. A suppressed task counts as not authenticated, which makes the
    // handler refuse its buttons.
    read: (): ControlledTask => ({
      sessionID: sessionID.value,
      taskID: task.currentTaskId,
      status: statusOf(task),
      authenticated: auth.isAuthenticated && suppressedTaskId.value === null,
    }),
  }
}

async function answerControls(plugin: WidgetPlugin, read: () => ControlledTask): Promise<void> {
  const task = useTransRecordStore()
  const handle = createTranslationActivityControlHandler({
    read,
    pause: () => task.pauseTransTask({ reason: 'live_activity' }),
    resume: () => task.resumeTransTask('preserve'),
    confirm: (request) => waitForTranslationActivityControl(read, request),
  })
  await plugin.addListener('translationActivityControl', (request) => {
    // Refused presses are answered as well, with `accepted` false. The handler never rejects, so
    // the catch is for the answer itself.
    handle(request)
      .then((accepted) =>
        plugin.completeTranslationActivityControl?.({ requestID: request?.requestID, accepted }),
      )
      .catch(noteFailure)
  })
}

export function startTranslationActivitySync(): void {
  const plugin = widgetPlugin()
  if (isStarted || !isNativeFeatureSupported(NATIVE_FEATURE.IOS_TRANSLATION_ACTIVITY)) return
  if (!plugin?.syncTranslationActivity) return
  isStarted = true
  const task = useTransRecordStore()
  const { update, showControls, read } = createActivity(plugin)

  const hasControls = isNativeFeatureSupported(NATIVE_FEATURE.IOS_TRANSLATION_ACTIVITY_CONTROLS)
  if (hasControls && plugin.completeTranslationActivityControl) {
    answerControls(plugin, read).then(showControls).catch(noteFailure)
  }
  // The elapsed time is not a source: the shell counts on from `anchorDate`, so passing seconds
  // need no message. The immediate run also clears the activity when nobody is signed in.
  watch([readAccountScope, () => task.currentTaskId, () => statusOf(task)], update, {
    immediate: true,
    flush: 'sync',
  })
  window.addEventListener(WIDGET_LANGUAGE_SYNCED_EVENT, update)
  // On return to the page, the elapsed time and its anchor are sent afresh.
  document.addEventListener('visibilitychange', () => document.visibilityState === 'visible' && update())
}

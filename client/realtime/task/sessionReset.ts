/** Another person, another region or nobody is signed in: the task of before is over at once. */
import { watch } from 'vue'
import type { TaskConnection } from './course/connection'
import type { PhoneTaskAudio } from './phone'
import type { ReconnectController } from './reconnect/reconnect'
import type { TaskState } from './state'

/**
 * Watches the sign-in token and tears the running task down when the person or region behind it
 * changes. Each change compares the identities read from the old and new tokens; a renewed token
 * for the same person leaves the task alone.
 */
export interface SessionIdentity {
  userId?: number | string | null
  region?: string | null
}

export interface SessionResetOptions {
  token(): string | null
  identityOf(token: string): SessionIdentity | null
  task: TaskState
  connection: TaskConnection
  reconnect: Pick<ReconnectController, 'cancelAutoReconnect' | 'suppressResumeToast'>
  phone: PhoneTaskAudio
  cancelResumableCheck(): void
  forgetChineseScript(): void
  closeDialogs(): void
  clearPauseTimeout(): void
  forgetTask(): void
  releaseWorkspace(): void
  forgetOwnerEndpoints(): void
}

export function createSessionReset(options: SessionResetOptions): () => void {
  const { task, reconnect } = options

  function isSamePerson(before: string, now: string | null): boolean {
    const old = options.identityOf(before)
    const current = now ? options.identityOf(now) : null
    // Without a user id nobody counts as the same person, so signing out resets as well. Ids are
    // compared as text below, so 42 and '42' are equal.
    if (current?.userId == null) return false
    return String(current.userId) === String(old?.userId) && current.region === old?.region
  }

  function resetSession(): void {
    options.forgetChineseScript()
    options.cancelResumableCheck()
    options.closeDialogs()
    reconnect.cancelAutoReconnect()
    options.clearPauseTimeout()
    // State and id are cleared before the connection closes, so whatever reacts to the close finds
    // an idle client without a task.
    task.moveTo('idle')
    task.currentTaskId.value = null
    options.connection.close('auth_session_changed')
    options.phone.forget()
    options.forgetTask()
    options.releaseWorkspace()
    options.forgetOwnerEndpoints()
    reconnect.suppressResumeToast.value = false
  }

  // The sync flush runs the reset within the token change itself, before the code that changed it
  // goes on. The returned function stops the watch.
  return watch(
    () => options.token(),
    (now, before) => {
      // A first sign-in has no earlier token, hence no task to end.
      if (before && !isSamePerson(before, now)) resetSession()
    },
    { flush: 'sync' },
  )
}

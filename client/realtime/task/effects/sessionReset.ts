/** Another person, another region or nobody is signed in: the task of before is over at once. */
import { watch } from 'vue'
import type { TaskConnection } from '../lifecycle/connection'
import type { PhoneTaskAudioPort } from '../phone'

/**
 * Watches the sign-in token and clears away the task when the identity behind it changes. A
 * renewed token for the same user and region passes without effect. The watcher runs
 * synchronously, so the reset is done before the code that changed the token continues; the
 * returned function stops it.
 */
export interface SessionIdentity {
  userId?: number | string | null
  region?: string | null
}

export interface SessionResetOptions {
  token(): string | null
  identityOf(token: string): SessionIdentity | null
  connection: TaskConnection
  phone: PhoneTaskAudioPort
  cancelResumableCheck(): void
  forgetChineseScript(): void
  closeDialogs(): void
  endTask(): void
  forgetOwnerEndpoints(): void
  forgetSpeechLoss(): void
  hasTask(): boolean
  /** The user asked for it, in this window. */
  isSigningOut(): boolean
  askToSignInAgain(): void
}

export function createSessionReset(options: SessionResetOptions): () => void {
  // Ids are compared as text, so 7 and '7' are the same person. A new token without a readable
  // user id never counts as the same.
  function isSamePerson(before: string, now: string | null): boolean {
    const old = options.identityOf(before)
    const current = now ? options.identityOf(now) : null
    if (current?.userId == null) return false
    return String(current.userId) === String(old?.userId) && current.region === old?.region
  }

  function resetSession(): void {
    options.forgetChineseScript()
    options.cancelResumableCheck()
    options.closeDialogs()
    options.endTask()
    options.connection.close('auth_session_changed')
    options.phone.forget()
    options.forgetOwnerEndpoints()
  }

  return watch(
    () => options.token(),
    (now, before) => {
      // A first sign-in has no token before it, hence nothing to reset.
      if (!before || isSamePerson(before, now)) return
      // Read before the reset, because that ends the task hasTask asks about.
      const isCutOff = !now && options.hasTask() && !options.isSigningOut()
      resetSession()
      if (options.isSigningOut()) options.forgetSpeechLoss()
      if (isCutOff) options.askToSignInAgain()
    },
    { flush: 'sync' },
  )
}

/**
 * Tokens that were given up here: the service should forget them too, but nobody is kept waiting for it. Before it
 * does, it hears with them of the meetings that their owner has ended: nobody else may end those.
 */
import { useTimeoutFn } from '@vueuse/core'
import { ref } from 'vue'
import { withinTime } from '@shared/util/time'
import { runAuthCommit } from '../credentials/commit'
import { type AuthCredentials, parseCredentials } from '../credentials/record'
import { describeFailure } from '../http/errors'
import { watchServiceReturn } from '../http/serviceReturn'
import { meetingPort } from '../meeting'
import { readTabText, removeTabText, writeTabMark } from '../platform/localText'
import { UserApi } from './userApi'

/**
 * For this tab if it is loaded anew before the line is back, and no longer than that: whoever signs out leaves nothing
 * behind. Only where an end is unsent, since a meeting goes on.
 */
const KEPT_KEY = 'rovuze_given_up_credentials'
const SEND_LIMIT_MS = 3000
const SEND_AGAIN_MS = 10_000

export function createRevocation() {
  /** The service has not confirmed that a given-up token is void. */
  const logoutRevocationUnconfirmed = ref(false)
  let unrevoked: AuthCredentials | null = null
  let hasUnsentEnds = false
  let retry: Promise<void> | null = null
  let stopWatching = (): void => {}

  function forget(): void {
    stopWatching()
    unrevoked = null
    removeTabText(KEPT_KEY)
    logoutRevocationUnconfirmed.value = false
  }

  /** Whoever has left a shared computer won't press Retry. A sign-in waits meanwhile, so for one attempt at most. */
  function tryAgain(): void {
    retry ??= retryServerLogout()
      .catch((error: unknown) => {
        console.warn('[auth] a token is still not void', error)
        if (hasUnsentEnds) tryLater()
      })
      .finally(() => (retry = null))
  }
  const { start: tryLater } = useTimeoutFn(tryAgain, SEND_AGAIN_MS, { immediate: false })

  function tryOnReturn(credential: AuthCredentials): void {
    stopWatching()
    unrevoked = credential
    stopWatching = watchServiceReturn(tryAgain)
  }

  function remember(credential: AuthCredentials): void {
    tryOnReturn(credential)
    logoutRevocationUnconfirmed.value = true
    if (!hasUnsentEnds) return
    writeTabMark(KEPT_KEY, JSON.stringify(credential))
    // The line may stand, and only the end have taken too long.
    tryLater()
  }

  async function revoke(credential: AuthCredentials, commit: string): Promise<void> {
    if (!credential.token) return
    hasUnsentEnds = true
    await withinTime(SEND_LIMIT_MS, meetingPort.sendEndsOf(credential))
    hasUnsentEnds = false
    try {
      await UserApi.logout(credential, commit)
    } catch (error) {
      // A token that the service no longer takes is void already.
      if (describeFailure(error).status !== 401) throw error
    }
  }

  async function retryServerLogout(): Promise<void> {
    await runAuthCommit(async (commit) => {
      const credential = unrevoked
      if (!credential) return
      await revoke(credential, commit)
      if (unrevoked === credential) forget()
    })
  }

  return {
    logoutRevocationUnconfirmed,
    forget,
    remember,
    revoke,
    retryServerLogout,
    /** For a page that is loaded anew after a sign-out without a line. */
    finishSignOut(): void {
      const kept = parseCredentials(readTabText(KEPT_KEY) ?? '')
      if (!kept) return
      tryOnReturn(kept)
      tryAgain()
    },
  }
}

export type Revocation = ReturnType<typeof createRevocation>

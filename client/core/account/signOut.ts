/** Signing out, here and at the service, and deleting the account. */
import { computed, ref } from 'vue'
import { trackAuthLogout } from '../analytics/authAnalytics'
import { commitAuthCredentials, runAuthCommit, subscribeCredentials } from '../credentials/commit'
import { readCredentials, sameAccount, sameCredentials } from '../credentials/record'
import { endMeetings } from '../ending/onSignOut'
import { describeFailure, outcomeOf } from '../http/errors'
import { untilAnswered } from '../http/untilAnswered'
import { lostWithSignIn } from '../meeting'
import { isApp } from '../platform/plugins'
import { SocialLoginService } from '../signin/socialLogin'
import type { Login } from './login'
import type { Revocation } from './revocation'
import type { LogoutReason, VerifyCodeType } from './types'
import { signedAs, UserApi } from './userApi'

/** The longest that a sign-out takes: the service's answer to it, and some time for others in the queue. */
const SIGN_OUT_LIMIT_MS = 15_000
/** For how long a sign-in that was good is taken not to have expired. */
const DELETION_KNOWN_WITHIN_MS = 60_000

type DeletionProof = Parameters<typeof UserApi.deleteAccountWithVerifyCode>[0]

async function signOutOfProviders(): Promise<void> {
  if (!isApp()) return
  try {
    await SocialLoginService.logout()
  } catch (error) {
    console.debug('[auth] a provider kept its own sign-in', error)
  }
}

/** A region can't be left without the service, and a switch that fails must cost nobody their meeting. */
async function requireService(): Promise<void> {
  try {
    await UserApi.getCurrentUser({ showError: false })
  } catch (error) {
    // A sign-in that the service no longer takes has ended already.
    if (describeFailure(error).status !== 401) throw error
  }
}

/**
 * Also when the answer is lost, on the line or behind a gateway: a sign-in that was good just before and is refused now
 * has gone with its account. One that may have expired by itself proves nothing, and then it isn't known what has
 * become of the account.
 */
async function deleteAccount(body: DeletionProof, commit: string): Promise<void> {
  const askedAt = Date.now()
  const isRecent = (): boolean => Date.now() - askedAt < DELETION_KNOWN_WITHIN_MS
  // When this fails, nothing is deleted: what became of it could not be found out.
  await UserApi.getCurrentUser({ authCommitContext: commit, accountContextSnapshot: null, showError: false })
  const owner = readCredentials()
  try {
    await UserApi.deleteAccountWithVerifyCode(body, commit)
  } catch (error) {
    if (outcomeOf(error) === 'refused') throw error
    const ask = () => UserApi.getCurrentUser(signedAs(owner, commit))
    const refusal: unknown = await untilAnswered(ask, () => {}, isRecent).catch((reason: unknown) => reason)
    if (describeFailure(refusal).status !== 401 || !isRecent()) throw error
  }
}

/** False when somebody else has signed in meanwhile. */
async function leaveMeetings(): Promise<boolean> {
  const owner = readCredentials()
  if (owner.token) await endMeetings()
  const now = readCredentials()
  return !now.token || sameCredentials(owner, now) || sameAccount(owner, now)
}

export function createSignOut(login: Login, revocation: Revocation) {
  const signOutsUnderWay = ref(0)

  async function logout(
    reason: LogoutReason,
    { path, context }: { path?: string; context?: string } = {},
  ): Promise<void> {
    if (reason === 'region_switch' && (await lostWithSignIn()) === 'meeting') await requireService()
    signOutsUnderWay.value += 1
    try {
      // With an account that was deleted, its sign-in is gone already.
      if (reason === 'delete_account' || (await leaveMeetings())) await signOut(reason, path, context)
    } finally {
      signOutsUnderWay.value -= 1
    }
  }

  async function signOut(reason: LogoutReason, path?: string, context?: string): Promise<void> {
    const snapshot = readCredentials()
    /** A session that has expired meanwhile is signed out of all the same. */
    function isReplaced(): boolean {
      const stored = readCredentials()
      return stored.token !== null && !sameCredentials(snapshot, stored)
    }
    void trackAuthLogout(reason, path)
    await runAuthCommit(async (commit) => {
      if (isReplaced()) return
      revocation.forget()
      try {
        await revocation.revoke(snapshot, commit)
      } catch (error) {
        // Leaving a region would strand a token that only its own service can void.
        if (reason === 'region_switch') throw error
        revocation.remember(snapshot)
      }
      await signOutOfProviders()
      if (!isReplaced()) commitAuthCredentials(null, commit, snapshot.region)
      login.appleExchangePending.value = null
      login.abandon()
    }, context)
  }

  /**
   * The sign-out that follows is not waited for: see `whenSignedOut`. Both are one change of the identity, or
   * another window, whose token is refused in between, would take it for an expired session.
   */
  function deleteAccountWithVerifyCode(
    type: VerifyCodeType | 'apple',
    code?: string,
    identityToken?: string,
  ): Promise<void> {
    return new Promise((resolve, reject) => {
      runAuthCommit(async (context) => {
        await deleteAccount({ type, code, identityToken }, context)
        resolve()
        await logout('delete_account', { context })
      }).catch((error: unknown) => {
        console.warn('[auth] the account was not deleted, or not signed out', error)
        reject(error)
      })
    })
  }

  return { logout, deleteAccountWithVerifyCode, isSigningOut: computed(() => signOutsUnderWay.value > 0) }
}

/**
 * Resolves once no credential is stored any more, with true, or with false after the time limit. A page
 * that reloads earlier would start with the credential of a user who has gone.
 */
export function whenSignedOut(limitMs = SIGN_OUT_LIMIT_MS): Promise<boolean> {
  if (!readCredentials().token) return Promise.resolve(true)
  return new Promise((resolve) => {
    const end = (isSignedOut: boolean): void => {
      clearTimeout(timer)
      unsubscribe()
      resolve(isSignedOut)
    }
    const timer = setTimeout(() => end(false), limitMs)
    const unsubscribe = subscribeCredentials(({ token }) => {
      if (!token) end(true)
    })
  })
}

/**
 * Login attempts, and the final step that every way of signing in ends with. One attempt counts at a
 * time: whatever an older one still brings is refused.
 */
import { computed, ref } from 'vue'
import { fieldsOf } from '@shared/util/record'
import { trackAuthLogin } from '../analytics/authAnalytics'
import { ensureClientInstanceId } from '../credentials/clientInstance'
import { commitAuthCredentials, runAuthCommit } from '../credentials/commit'
import { type AuthCredentials, readCredentials, sameAccount, sameCredentials } from '../credentials/record'
import { tokenIdentity } from '../credentials/token'
import { cachedAccessDeviceIdentity } from '../device/identity'
import { withUserMessage } from '../errors/userMessage'
import { describeFailure } from '../http/errors'
import { toOwnTime } from '../http/serviceClock'
import { getCurrentRegion } from '../region/region'
import { cancelPendingAppleBrowserLogin } from '../signin/appleBrowserLogin'
import { t } from '@/locales'
import type { Revocation } from './revocation'
import type { Session } from './session'
import type { AppleExchange, LoginAnswer, LoginManagement, LoginMethod } from './types'

const DEVICE_LIMIT_REACHED = 1010

type HeldLogin = Pick<LoginManagement, 'managementToken' | 'managementExpiresAt'>

const isHeldLogin = (data: unknown): data is HeldLogin => {
  const { managementToken, managementExpiresAt } = (data ?? {}) as Partial<HeldLogin>
  return typeof managementToken === 'string' && Number.isFinite(managementExpiresAt)
}

/** Whether the service holds a sign-in back until the user has signed out other devices. */
export function isLoginManagementRequired(error: unknown): boolean {
  const { businessCode, responseData } = describeFailure(error)
  return businessCode === DEVICE_LIMIT_REACHED && isHeldLogin(responseData)
}

/** A token that was refreshed while the user signed in still belongs to the same session. */
function isSameSession(a: AuthCredentials, b: AuthCredentials): boolean {
  const session = a.token && tokenIdentity(a.token).sessionId
  return Boolean(session && b.token && session === tokenIdentity(b.token).sessionId && sameAccount(a, b))
}

/** Null while a WeChat account still waits for its phone number; any other answer has to name a user. */
function tokenOf(answer: LoginAnswer, method: LoginMethod): string | null {
  const { needBindPhone, token = answer } = fieldsOf(answer)
  if (needBindPhone && method === 'wechat') return null
  if (typeof token === 'string' && tokenIdentity(token).userId) return token
  throw withUserMessage(new Error(t('uiText.loginTokenMissing')), 'uiText.loginTokenMissing')
}

export function createLogin(session: Session, revocation: Revocation) {
  let currentAttempt = 0
  const stepsRunning = ref(0)
  const finalLoginBusy = computed(() => stepsRunning.value > 0)
  const loginManagement = ref<LoginManagement | null>(null)
  const appleExchangePending = ref<AppleExchange | null>(null)
  let snapshot = readCredentials()

  /** Ends the attempt at once, whatever it is doing. */
  function abandon(): void {
    currentAttempt += 1
    loginManagement.value = null
    cancelPendingAppleBrowserLogin()
  }

  /** False while a step runs that must not be left half-way. */
  function cancelLogin(): boolean {
    if (finalLoginBusy.value || appleExchangePending.value) return false
    abandon()
    return true
  }

  function beginLogin(): number {
    if (!cancelLogin()) throw new Error('login_submission_pending')
    snapshot = readCredentials()
    return currentAttempt
  }

  function adopt(answer: LoginAnswer, method: LoginMethod): void {
    session.loginType.value = method
    session.lastLoginMethod.value = method
    loginManagement.value = null
    appleExchangePending.value = null
    const isNewUser = typeof answer !== 'string' && answer.newUser === true
    if (typeof answer !== 'string') session.lastLoginWasNewUser.value = isNewUser
    session.pendingRegistrationSourceOwner.value = isNewUser ? session.identityKey() : null
    void trackAuthLogin(method)
  }

  /** Signs the user of a replaced credential out at the service; the new login doesn't depend on it. */
  async function giveUp(credential: AuthCredentials, newToken: string, commit: string): Promise<void> {
    const owner = { userId: tokenIdentity(newToken).userId, region: getCurrentRegion() }
    if (!credential.token || sameAccount(credential, owner)) return
    try {
      await revocation.revoke(credential, commit)
    } catch (error) {
      console.warn('[auth] the previous user was not signed out', error)
      revocation.remember(credential)
    }
  }

  async function submit(
    method: LoginMethod,
    attempt: number,
    call: (commit: string) => Promise<LoginAnswer>,
    commit: string,
  ): Promise<LoginAnswer> {
    if (attempt !== currentAttempt) throw new Error('login_cancelled')
    const stored = readCredentials()
    if (!sameCredentials(stored, snapshot) && !isSameSession(stored, snapshot)) {
      throw new Error('login_identity_changed')
    }
    const answer = await call(commit)
    const newToken = tokenOf(answer, method)
    if (newToken) {
      await giveUp(stored, newToken, commit)
      commitAuthCredentials(newToken, commit)
      adopt(answer, method)
    }
    return answer
  }

  function park(error: unknown, method: LoginMethod, attempt: number): void {
    const { responseData } = describeFailure(error)
    if (!isLoginManagementRequired(error) || !isHeldLogin(responseData)) return
    if (attempt !== currentAttempt) return
    loginManagement.value = {
      ...responseData,
      managementExpiresAt: toOwnTime(responseData.managementExpiresAt),
      region: getCurrentRegion(),
      method,
      attempt,
    }
    appleExchangePending.value = null
  }

  async function finalLogin(
    method: LoginMethod,
    attempt: number,
    call: (commit: string) => Promise<LoginAnswer>,
  ): Promise<LoginAnswer> {
    // The service must know the device that signs in.
    await Promise.all([ensureClientInstanceId(), cachedAccessDeviceIdentity()])
    stepsRunning.value += 1
    try {
      return await runAuthCommit((commit) => submit(method, attempt, call, commit))
    } catch (error) {
      park(error, method, attempt)
      throw error
    } finally {
      stepsRunning.value -= 1
    }
  }

  return {
    isCurrent: (attempt: number): boolean => attempt === currentAttempt,
    finalLoginBusy,
    loginManagement,
    appleExchangePending,
    abandon,
    cancelLogin,
    beginLogin,
    finalLogin,
  }
}

export type Login = ReturnType<typeof createLogin>

/** The ways to sign in. Each obtains its proof of identity and hands it to the final login step. */
import { isAndroidApp, isApp } from '../platform/plugins'
import { describeFailure } from '../http/errors'
import { getCurrentRegion } from '../region/region'
import { startAndroidAppleBrowserLogin } from '../signin/appleBrowserLogin'
import { isDesktopMacAppleSignInAvailable, SocialLoginService } from '../signin/socialLogin'
import { deviceSessionApi } from './deviceSessionApi'
import type { Login } from './login'
import type { LoginAnswer, VerifyCodeType } from './types'
import { UserApi } from './userApi'

/** How long the service keeps the ticket of an Apple sign-in in the system browser. */
const APPLE_TICKET_MS = 300_000

/**
 * Each way in ends in `finalLogin` with an attempt number, either new from `beginLogin` or carried
 * over from the attempt it continues. `beginLogin` throws while a final step runs or an Apple
 * exchange is pending.
 */
export function createLoginMethods(login: Login) {
  const { appleExchangePending, beginLogin, finalLogin, finalLoginBusy, isCurrent, loginManagement } = login

  async function loginWithVerifyCode(
    type: VerifyCodeType,
    target: string,
    code: string,
    inviteCode?: string,
  ): Promise<LoginAnswer> {
    return finalLogin(type, beginLogin(), (commit) =>
      UserApi.loginWithVerifyCode(type, target, code, inviteCode, commit),
    )
  }

  /** Completes a WeChat sign-in whose account had no phone number or e-mail address yet. */
  async function bindPhoneLoginWithVerifyCode(
    type: VerifyCodeType,
    target: string,
    code: string,
    state: string,
  ): Promise<LoginAnswer> {
    // The method passed is `type` and not `wechat`, so an answer without a usable token is an
    // error here.
    return finalLogin(type, beginLogin(), (commit) =>
      UserApi.bindLoginWithVerifyCode(type, target, code, state, commit),
    )
  }

  async function wxLoginWithCode(state: string, code: string): Promise<LoginAnswer> {
    // May resolve without a login: when the answer has `needBindPhone`, no credentials are stored
    // and the caller has to go on to the binding step.
    return finalLogin('wechat', beginLogin(), (commit) => UserApi.wxLoginWithCode(state, code, commit))
  }

  async function googleLogin(
    credential: string,
    inviteCode?: string,
    attempt: number = beginLogin(),
  ): Promise<LoginAnswer> {
    return finalLogin('google', attempt, (commit) => UserApi.googleLogin(credential, inviteCode, commit))
  }

  async function nativeGoogleLogin(inviteCode?: string): Promise<LoginAnswer> {
    if (!isApp()) throw new Error('Native Google login is only available on mobile platforms')
    // Taken before the dialog opens. If the user cancels or starts another sign-in meanwhile, the
    // number is outdated and the late token is refused; a number taken afterwards would displace
    // the newer attempt.
    const attempt = beginLogin()
    const { idToken } = await SocialLoginService.googleLogin()
    return googleLogin(idToken, inviteCode, attempt)
  }

  async function appleLogin(
    identityToken: string,
    inviteCode?: string,
    attempt: number = beginLogin(),
  ): Promise<LoginAnswer> {
    return finalLogin('apple', attempt, (commit) => UserApi.appleLogin(identityToken, inviteCode, commit))
  }

  async function nativeAppleLogin(inviteCode?: string): Promise<LoginAnswer> {
    if (!isApp() && !isDesktopMacAppleSignInAvailable()) throw new Error('Native Apple login unavailable')
    const attempt = beginLogin()
    if (!isAndroidApp()) {
      const { identityToken } = await SocialLoginService.appleLogin()
      return appleLogin(identityToken, inviteCode, attempt)
    }
    const { ticket, state } = await startAndroidAppleBrowserLogin()
    // Has to come before the ticket is stored, because a pending exchange blocks `cancelLogin` and
    // `beginLogin`: an abandoned attempt would then stand in the way of the next one.
    if (!isCurrent(attempt)) throw new Error('login_cancelled')
    appleExchangePending.value = { ticket, state, attempt, expiresAt: Date.now() + APPLE_TICKET_MS }
    return retryAppleExchange()
  }

  /** Posts the ticket of the browser sign-in, again after a failure that didn't spend it. */
  async function retryAppleExchange(): Promise<LoginAnswer> {
    const exchange = appleExchangePending.value
    if (!exchange || finalLoginBusy.value) throw new Error('apple_exchange_unavailable')
    if (Date.now() >= exchange.expiresAt) {
      // Dropping the expired ticket lets a new sign-in begin.
      appleExchangePending.value = null
      throw new Error('apple_exchange_expired')
    }
    try {
      // Keeps the ticket's own attempt number; `beginLogin` would throw while the exchange is
      // pending.
      return await finalLogin('apple', exchange.attempt, (commit) =>
        UserApi.exchangeApple(exchange.ticket, exchange.state, commit),
      )
    } catch (error) {
      // A 401 ends the exchange. After other failures the ticket stays for a retry until it
      // expires, unless the device limit parked the sign-in.
      if (describeFailure(error).status === 401) appleExchangePending.value = null
      throw error
    }
  }

  /** Finishes a sign-in that the service had held back at the device limit. */
  async function completeDeviceLogin(): Promise<LoginAnswer> {
    const held = loginManagement.value
    // The expiry was converted to this device's clock when the sign-in was parked, so it compares
    // directly with `Date.now()`. A change of region voids the held sign-in as well.
    if (!held || held.region !== getCurrentRegion() || held.managementExpiresAt <= Date.now()) {
      loginManagement.value = null
      throw new Error('login_management_expired')
    }
    // Reuses the held method and attempt, so the login is recorded under the way the user chose.
    // `beginLogin` would discard the held state and outdate its number. A failure leaves the state
    // in place for another try.
    return finalLogin(held.method, held.attempt, (commit) =>
      deviceSessionApi.complete(held.managementToken, commit),
    )
  }

  return {
    loginWithVerifyCode,
    bindPhoneLoginWithVerifyCode,
    wxLoginWithCode,
    googleLogin,
    nativeGoogleLogin,
    appleLogin,
    nativeAppleLogin,
    retryAppleExchange,
    completeDeviceLogin,
  }
}

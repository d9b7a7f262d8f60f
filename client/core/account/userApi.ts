/*
 * A table of typed account and sign-in calls, each handing a service definition, a request body or
 * query and request options to callService. Sign-in calls send independentAuthRequestOptions, so
 * they run apart from the stored credential. signedAs builds on the same options for a given
 * credential, adding its bearer token and, where needed, the address of its own region. The
 * remaining calls pass few options or none and leave the credential to callService.
 */
import * as account from '@shared/service/account'
import type { BodyOf } from '@shared/service/contract'
import * as signIn from '@shared/service/signIn'
import type { AuthCredentials } from '../credentials/record'
import { callService, type ServiceCallOptions } from '../http/callService'
import type { RequestOptions } from '../http/types'
import { getApiBaseUrlForRegion } from '../region/addresses'
import { getDeviceCountry } from '../region/country'
import { isSupportedRegion } from '../region/endpoints'
import { getCurrentRegion } from '../region/region'
import type { UserInfo, VerifyCodeType } from './types'

/**
 * Options of calls that carry their own authorisation: no stored credential, no workspace, no
 * handling of a refused sign-in, and failures are worded by the caller.
 */
export function independentAuthRequestOptions(authCommitContext?: string): RequestOptions {
  return {
    authMode: 'independent',
    authCommitContext,
    accountContextSnapshot: null,
    showLoading: false,
    showError: false,
  }
}

/** What the service wants to know about a new account; empty values stay out of the body. */
function origin(inviteCode?: string): { inviteCode?: string; deviceCountry?: string } {
  // A blank code counts as none: "  " trims to "" and becomes undefined, while " AB1 " is sent as
  // "AB1". The same fallback covers a device country that is not known.
  return { inviteCode: inviteCode?.trim() || undefined, deviceCountry: getDeviceCountry() || undefined }
}

/** Where a token of another region is known: the service of that region. */
function atHomeOf(region: string): Pick<RequestOptions, 'baseURL' | 'headers'> {
  // An empty object leaves address and headers untouched. That is the result for a token of the
  // current region and also for a region name that is not supported, so no address is looked up
  // for an unknown region.
  if (region === getCurrentRegion() || !isSupportedRegion(region)) return {}
  // A base of exactly "/api" already is the full path, and a suffix would make it "/api/api". Any
  // other base gets "/api" appended.
  const base = getApiBaseUrlForRegion(region)
  return { baseURL: base === '/api' ? base : `${base}/api`, headers: { 'X-Region': region } }
}

/** For a call of somebody whose credential need not be the stored one any more, nor of this region. */
export function signedAs(credential: AuthCredentials, authCommitContext?: string): RequestOptions {
  const home = atHomeOf(credential.region)
  // The order matters: home brings a headers object of its own, which the headers property after
  // it replaces whole. Spreading home.headers again inside keeps X-Region beside the token. When
  // home is empty, spreading its undefined headers adds nothing.
  return {
    ...independentAuthRequestOptions(authCommitContext),
    ...home,
    headers: { ...home.headers, Authorization: `Bearer ${credential.token}` },
  }
}

export const UserApi = {
  // The trailing commit becomes the authCommitContext of the request and does not enter the body.
  // To pass it without an invite code, a caller has to give undefined in the fourth place.
  loginWithVerifyCode: (
    type: VerifyCodeType,
    target: string,
    code: string,
    inviteCode?: string,
    commit?: string,
  ) =>
    callService(
      signIn.loginWithVerifyCodeAndInvite,
      { body: { type, target, code, ...origin(inviteCode) } },
      independentAuthRequestOptions(commit),
    ),

  // Sends the state along with the verified target, but no invite code or device country, unlike
  // the plain sign-in by code.
  bindLoginWithVerifyCode: (
    type: VerifyCodeType,
    target: string,
    code: string,
    state: string,
    commit?: string,
  ) =>
    callService(
      signIn.wechatBindLogin,
      { body: { type, target, code, state } },
      independentAuthRequestOptions(commit),
    ),

  wxLoginWithCode: (state: string, code: string, commit?: string) =>
    callService(signIn.wechatLogin, { body: { state, code } }, independentAuthRequestOptions(commit)),

  googleLogin: (credential: string, inviteCode?: string, commit?: string) =>
    callService(
      signIn.googleLogin,
      { body: { credential, ...origin(inviteCode) } },
      independentAuthRequestOptions(commit),
    ),

  appleLogin: (identityToken: string, inviteCode?: string, commit?: string) =>
    callService(
      signIn.appleLogin,
      { body: { identityToken, ...origin(inviteCode) } },
      independentAuthRequestOptions(commit),
    ),

  exchangeApple: (ticket: string, state: string, commit?: string) =>
    callService(
      signIn.exchangeAppleTicket,
      { body: { ticket, state } },
      independentAuthRequestOptions(commit),
    ),

  /** Revokes the given token. */
  logout: (credential: AuthCredentials, commit?: string) =>
    callService(signIn.logout, {}, signedAs(credential, commit)),

  // The options go through unchanged, so the caller decides how the request is authorised and
  // whether failures are shown.
  getCurrentUser: (options: ServiceCallOptions = {}): Promise<UserInfo> =>
    callService(account.getUserInfo, {}, options),

  updateNickname: (nickname: string) =>
    callService(account.updateNickname, { body: { nickname } }, { showError: false }),

  sendVerifyCode: (type: VerifyCodeType, target: string) =>
    callService(signIn.sendVerifyCode, { body: { type, target } }),

  sendDeleteAccountCode: (type: VerifyCodeType) => callService(account.sendDeleteCode, { body: { type } }),

  // The commit context is required here, and no authMode is set, so this call does not run as an
  // independent one. Errors are left to the caller to word.
  deleteAccountWithVerifyCode: (body: BodyOf<typeof account.deleteAccount>, authCommitContext: string) =>
    callService(account.deleteAccount, { body }, { authCommitContext, showError: false }),

  // The code is trimmed as in origin, so the text checked here is the same as the one a later
  // sign-in sends.
  validateKolInviteCode: (code: string) =>
    callService(
      account.validateInviteCode,
      { query: { code: code.trim() } },
      { showLoading: false, showError: false },
    ),

  bindWechat: (code: string) => callService(signIn.bindWechat, { body: { code } }),

  unbindWechat: () => callService(signIn.unbindWechat),

  /** The chosen sources joined by ",", or "unknown". */
  updateUserSource: (sources: string) => callService(account.updateUserSource, { body: { sources } }),

  getAccountContexts: (options?: Pick<RequestOptions, 'showError' | 'accountContextSnapshot'>) =>
    callService(account.getAccountContexts, {}, options),
}

import { type RequestOptions, request } from '@/core/http'
import { getApiBaseUrlForRegion, getCurrentRegion, getDeviceCountry, isSupportedRegion } from '@/core/region'
import type {
  AccountContextsResponse,
  KolInviteValidation,
  LoginAnswer,
  UserInfo,
  VerifyCodeType,
} from './types'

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
  return { inviteCode: inviteCode?.trim() || undefined, deviceCountry: getDeviceCountry() || undefined }
}

/** Where a token of another region is known: the service of that region. */
function atHomeOf(region: string): Pick<RequestOptions, 'baseURL' | 'headers'> {
  if (region === getCurrentRegion() || !isSupportedRegion(region)) return {}
  const base = getApiBaseUrlForRegion(region)
  return { baseURL: base === '/api' ? base : `${base}/api`, headers: { 'X-Region': region } }
}

export const userApi = {
  loginWithVerifyCode: (
    type: VerifyCodeType,
    target: string,
    code: string,
    inviteCode?: string,
    commit?: string,
  ): Promise<LoginAnswer> =>
    request.post(
      '/user/loginWithVerifyCodeAndInvite',
      { type, target, code, ...origin(inviteCode) },
      independentAuthRequestOptions(commit),
    ),

  bindLoginWithVerifyCode: (
    type: VerifyCodeType,
    target: string,
    code: string,
    state: string,
    commit?: string,
  ): Promise<LoginAnswer> =>
    request.post(
      '/user/wx/bindPhoneLogin',
      { type, target, code, state },
      independentAuthRequestOptions(commit),
    ),

  wxLoginWithCode: (state: string, code: string, commit?: string): Promise<LoginAnswer> =>
    request.post('/user/wx/loginWithCode', { state, code }, independentAuthRequestOptions(commit)),

  googleLogin: (credential: string, inviteCode?: string, commit?: string): Promise<LoginAnswer> =>
    request.post(
      '/user/google/login',
      { credential, ...origin(inviteCode) },
      independentAuthRequestOptions(commit),
    ),

  appleLogin: (identityToken: string, inviteCode?: string, commit?: string): Promise<LoginAnswer> =>
    request.post(
      '/user/apple/login',
      { identityToken, ...origin(inviteCode) },
      independentAuthRequestOptions(commit),
    ),

  exchangeApple: (ticket: string, state: string, commit?: string): Promise<LoginAnswer> =>
    request.post('/user/apple/login-exchange', { ticket, state }, independentAuthRequestOptions(commit)),

  /** Revokes the given token, which need not be the stored one any more, nor of this region. */
  logout: (token: string, commit?: string, region: string = getCurrentRegion()): Promise<unknown> => {
    const home = atHomeOf(region)
    return request.post('/user/logout', undefined, {
      ...independentAuthRequestOptions(commit),
      ...home,
      headers: { ...home.headers, Authorization: `Bearer ${token}` },
    })
  },

  getCurrentUser: (): Promise<UserInfo> => request.get('/user/info'),

  updateNickname: (nickname: string): Promise<string> =>
    request.post('/user/nickname', { nickname }, { showError: false }),

  sendVerifyCode: (type: VerifyCodeType, target: string): Promise<unknown> =>
    request.post('/user/sendVerifyCode', { type, target }),

  sendDeleteAccountCode: (type: VerifyCodeType): Promise<unknown> =>
    request.post('/user/sendDeleteVerifyCode', { type }),

  deleteAccountWithVerifyCode: (
    type: VerifyCodeType | 'apple',
    code?: string,
    identityToken?: string,
  ): Promise<unknown> => request.post('/user/deleteWithVerifyCode', { type, code, identityToken }),

  validateKolInviteCode: (code: string): Promise<KolInviteValidation> =>
    request.get('/kol-invite/validate', {
      params: { code: code.trim() },
      showLoading: false,
      showError: false,
    }),

  bindWechat: (code: string): Promise<unknown> => request.post('/user/wx/bind', { code }),

  unbindWechat: (): Promise<unknown> => request.post('/user/wx/unbind'),

  /** The chosen sources joined by ",", or "unknown". */
  updateUserSource: (sources: string): Promise<unknown> => request.post('/user/updateSource', { sources }),

  getAccountContexts: (): Promise<AccountContextsResponse> => request.get('/user/account_contexts'),
}

/** The calls' conversation with the service. Nothing in here shows a failure: the caller decides. */
import * as calls from '@shared/service/call'
import { toCallroomId } from '@shared/service/call'
import type { BodyOf } from '@shared/service/contract'
import { readCredentials } from '@/core/credentials'
import { callService, type ServiceCallOptions } from '@/core/http'
import { getApiBaseUrlForRegion, getCurrentRegion, type Region } from '@/core/region'
import { getCurrentLocale } from '@/locales'

/** People wait in every call's requests: one without an answer is given up soon, and made again. */
export const ANSWER_LIMIT_MS = 8000

const QUIET = { showError: false, timeout: ANSWER_LIMIT_MS } as const

/** A request to one region's service that carries no credential but the one that is handed in. */
export function callLinkRegionalOptions(region: Region, token?: string | null): ServiceCallOptions {
  const base = getApiBaseUrlForRegion(region)
  return {
    ...QUIET,
    baseURL: base === '/api' ? base : `${base}/api`,
    headers: { 'X-Region': region, ...(token && { Authorization: `Bearer ${token}` }) },
    omitDeviceIdentity: region !== getCurrentRegion(),
    authMode: 'independent',
  }
}

/** A guest from the other region is nobody there. */
function tokenFor(region: Region): string | null {
  const credentials = readCredentials()
  return region === getCurrentRegion() && credentials.region === region ? credentials.token : null
}

const seatRequest = (callCode: string, guestEpoch: number, guestSecret: string | null) => ({
  path: { callCode },
  query: { callroom: toCallroomId(callCode) },
  body: { guestEpoch, guestSecret },
})

export const callLinkApi = {
  createSession: (hostLang: string, guestLang: string) =>
    callService(calls.createCallSession, { body: { hostLang, guestLang } }, QUIET),

  /** Null says that there is no call; a rejection says nothing. */
  async getCurrentSession(
    callCode?: string,
    timeout = ANSWER_LIMIT_MS,
  ): Promise<calls.CallLinkSession | null> {
    const input = { query: callCode ? { callCode } : undefined }
    const options = { ...QUIET, timeout, auxiliaryRequest: true }
    return (await callService(calls.getCurrentCallSession, input, options)) ?? null
  },

  /** `signing` is for a call whose owner is no longer the one who is signed in here. */
  endCurrentSession: (callCode?: string, signing?: ServiceCallOptions) =>
    callService(
      calls.endCurrentCallSession,
      { query: callCode ? { callCode, callroom: toCallroomId(callCode) } : undefined },
      { ...QUIET, ...signing },
    ),

  getTtsCatalog: (region = getCurrentRegion()) =>
    callService(
      calls.getCallTtsCatalog,
      { query: { locale: getCurrentLocale() } },
      callLinkRegionalOptions(region),
    ),

  resolvePublic: (callCode: string, region = getCurrentRegion()) =>
    callService(calls.resolveCall, { path: { callCode } }, callLinkRegionalOptions(region)),

  declineInvitation: (callCode: string, epoch: number, secret: string | null, region = getCurrentRegion()) =>
    callService(calls.declineCall, seatRequest(callCode, epoch, secret), callLinkRegionalOptions(region)),

  endAsGuest: (callCode: string, epoch: number, secret: string, region = getCurrentRegion()) =>
    callService(calls.endCallAsGuest, seatRequest(callCode, epoch, secret), callLinkRegionalOptions(region)),

  joinPublic(callCode: string, request: BodyOf<typeof calls.joinCall>, region = getCurrentRegion()) {
    const { guestSecret, expectedGuestEpoch, guestName, voiceProvider, voiceId } = request
    const body = guestSecret
      ? { guestSecret, expectedGuestEpoch }
      : { guestName, voiceProvider, voiceId, expectedGuestEpoch }
    const options = callLinkRegionalOptions(region, tokenFor(region))
    return callService(calls.joinCall, { path: { callCode }, body }, options)
  },
}

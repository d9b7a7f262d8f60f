/**
 * The service addresses of a presentation's owner, which may lie in another region than the user's.
 * One pair for the whole client: the live task and the presentation's host share it.
 */
import type { RequestOptions } from '@/core/http'
import { isAllowedSpeechShareOwnerApi, isServiceAddress } from '@/core/region'
import { parseUrl } from '@shared/util/url'

export { isAllowedSpeechShareOwnerApi }

export const INVALID_OWNER_ENDPOINT = 'Invalid speech-share owner endpoint'

let ownerApiBase = ''
let ownerWsBase = ''

const withoutTrailingSlashes = (address: string | null | undefined): string =>
  (address ?? '').trim().replace(/\/+$/, '')

export interface OwnerEndpoints {
  readonly apiBaseUrl?: string | null
  readonly wsBaseUrl?: string | null
  /** Cut off the end of the socket address where it is the whole address of a socket. */
  readonly wsEndpoint?: string | null
}

/** The user's token follows these addresses, so a foreign one counts as none. */
function ownAddress(address: string): string {
  if (!address || isServiceAddress(address)) return address
  console.error('[TransRecord] owner endpoint refused: its address is not one of the service')
  return ''
}

export function setSpeechShareOwnerEndpoints({ apiBaseUrl, wsBaseUrl, wsEndpoint }: OwnerEndpoints): void {
  ownerApiBase = ownAddress(withoutTrailingSlashes(apiBaseUrl))
  const path = withoutTrailingSlashes(wsEndpoint).replace(/^\/+/, '')
  let base = ownAddress(withoutTrailingSlashes(wsBaseUrl))
  if (path && base.endsWith(`/${path}`)) base = withoutTrailingSlashes(base.slice(0, -path.length))
  ownerWsBase = base.replace(/\/api$/i, '')
}

export const getSpeechShareOwnerApiBase = (): string => ownerApiBase
export const getSpeechShareOwnerWsBase = (): string => ownerWsBase

export function clearSpeechShareOwnerEndpoints(): void {
  ownerApiBase = ''
  ownerWsBase = ''
}

/** Whether an HTTP base and its socket form name one and the same host of the service. */
export function isAllowlistedOwnerEndpoint(
  httpUrl: string | null | undefined,
  wsUrl: string | null | undefined,
): boolean {
  const hostname = parseUrl(httpUrl)?.hostname
  if (!hostname) return false
  return hostname === parseUrl(wsUrl)?.hostname && isAllowedSpeechShareOwnerApi(`https://${hostname}`)
}

/** Options for a call to the owner's service. The call is signed, so its address has to be the service's. */
export function ownerRequestConfig(
  baseUrl: string | null | undefined,
  showError: boolean,
): Pick<RequestOptions, 'baseURL' | 'showError'> {
  const baseURL = withoutTrailingSlashes(baseUrl)
  if (!isAllowedSpeechShareOwnerApi(baseURL)) throw new Error(INVALID_OWNER_ENDPOINT)
  return { baseURL, showError }
}

/** The service's base addresses for a region, and which addresses may be given a credential. */
import { parseUrl } from '@shared/util/url'
import {
  classifyApiEnvironment,
  type EndpointKind,
  type Region,
  resolveServiceBaseUrl,
  SERVICE_ENDPOINTS,
} from './endpoints'
import { getCurrentRegion } from './region'
import { configuredBases, hasOwnBase, NAMED_API_HOSTS, SERVICE_DOMAIN, socketBaseOf } from './settings'

/** A deployment's own base serves every region for which it has named no other host. */
function isServedByOwnBase(region: Region, apiBaseUrl: string): boolean {
  const environment = classifyApiEnvironment(apiBaseUrl)
  if (!hasOwnBase() || environment === 'local' || environment === 'custom') return false
  const host = NAMED_API_HOSTS[environment][region]
  return !host || apiBaseUrl === `https://${host}`
}

function baseUrl(kind: EndpointKind, region: Region): string {
  const apart = region === 'cn' && parseUrl(import.meta.env.VITE_API_ORIGIN_CN)?.origin
  if (apart) return kind === 'api' ? apart : socketBaseOf(apart)
  const bases = configuredBases()
  const apiBaseUrl = bases.apiBaseUrl.trim()
  if (isServedByOwnBase(region, apiBaseUrl)) return kind === 'api' ? apiBaseUrl : bases.wsBaseUrl
  return resolveServiceBaseUrl({ kind, targetRegion: region, ...bases })
}

export const getApiBaseUrlForRegion = (region: Region = getCurrentRegion()): string => baseUrl('api', region)
export const getWsBaseUrlForRegion = (region: Region = getCurrentRegion()): string => baseUrl('ws', region)
export const getCurrentApiBaseUrl = (): string => getApiBaseUrlForRegion()
export const getCurrentWsBaseUrl = (): string => getWsBaseUrlForRegion()

const LOOPBACK_HOSTS = ['localhost', '127.0.0.1']

/** Whether an API address that the service named belongs to the service's own domain. */
export function isAllowedSpeechShareOwnerApi(address: string | null | undefined): boolean {
  const url = parseUrl(address)
  if (!url) return false
  const { protocol, hostname } = url
  if (LOOPBACK_HOSTS.includes(hostname)) return protocol === 'http:' || protocol === 'https:'
  const inDomain = hostname === SERVICE_DOMAIN || hostname.endsWith(`.${SERVICE_DOMAIN}`)
  return protocol === 'https:' && inDomain && hostname.startsWith('api')
}

/** Scheme and host, with a socket's scheme told as the HTTP scheme that it begins with. */
function originOf(address: string): string {
  const { protocol, host } = new URL(address.trim(), window.location.origin)
  return `${protocol.replace(/^ws/, 'http')}//${host}`
}

/**
 * Whether an HTTP or socket address may be given the user's token: the configured bases, the table of
 * service addresses, and the service's own API hosts.
 */
export function isServiceAddress(address: string): boolean {
  if (!parseUrl(address, window.location.origin)) return false
  const origin = originOf(address)
  const table = Object.values(SERVICE_ENDPOINTS).flatMap((regions) => Object.values(regions))
  const known = [...Object.values(configuredBases()), ...table.flatMap((endpoint) => Object.values(endpoint))]
  known.push(getApiBaseUrlForRegion('cn'))
  return known.some((base) => originOf(base) === origin) || isAllowedSpeechShareOwnerApi(origin)
}

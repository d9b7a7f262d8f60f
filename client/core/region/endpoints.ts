/** The table of the service's addresses, and how a build's configured base picks a row of it. */
import { API_HOSTS } from './settings'

export const SUPPORTED_REGIONS = ['cn', 'global'] as const
export type Region = (typeof SUPPORTED_REGIONS)[number]

/**
 * Matches exactly, so `CN` in capitals is no region; lower the case first where input may vary.
 */
export const isSupportedRegion = (value: unknown): value is Region =>
  SUPPORTED_REGIONS.some((region) => region === value)

export type EndpointKind = 'api' | 'ws'
export type TableEnvironment = 'local' | 'test' | 'production'
export type ApiEnvironment = TableEnvironment | 'custom'

type Endpoint = Readonly<Record<EndpointKind, string>>

const secure = (host: string): Endpoint => ({ api: `https://${host}`, ws: `wss://${host}` })
const LOCAL: Endpoint = { api: 'http://localhost:8080', ws: 'ws://localhost:8080' }

export const SERVICE_ENDPOINTS: Readonly<Record<TableEnvironment, Readonly<Record<Region, Endpoint>>>> = {
  local: { cn: LOCAL, global: LOCAL },
  test: { cn: secure(API_HOSTS.test.cn), global: secure(API_HOSTS.test.global) },
  production: { cn: secure(API_HOSTS.production.cn), global: secure(API_HOSTS.production.global) },
}

const TEST_MARKER = 'api-test'

export function classifyApiEnvironment(apiBaseUrl: string): ApiEnvironment {
  const base = apiBaseUrl.trim()
  if (base.includes('localhost')) return 'local'
  if (base.includes(TEST_MARKER)) return 'test'
  const { cn, global } = SERVICE_ENDPOINTS.production
  return base.includes(cn.api) || base.includes(global.api) ? 'production' : 'custom'
}

export interface ServiceBaseRequest {
  kind: EndpointKind
  targetRegion: Region
  apiBaseUrl: string
  wsBaseUrl: string
}

/** A build of one of the service's own environments follows the region; any other keeps its own bases. */
export function resolveServiceBaseUrl(request: ServiceBaseRequest): string {
  const environment = classifyApiEnvironment(request.apiBaseUrl)
  // The region has no effect here, and the base is returned as given, without the trimming that
  // the classification does.
  if (environment === 'custom') return request.kind === 'api' ? request.apiBaseUrl : request.wsBaseUrl
  return SERVICE_ENDPOINTS[environment][request.targetRegion][request.kind]
}

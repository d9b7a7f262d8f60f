/** How the monitoring SDK is set up for a region, and for field tests on phones. */
import type { Region } from '@/core/region'
import { evaluateApi } from './apiEvaluation'
import { filterFieldTestReport, filterReport, isIgnoredResource, type ReportFilter } from './reportFilters'
import type { MonitoringAccount } from './settings'
import { getDiagnosticSuperProperties } from './superProperties'
import type { ArmsIdentity, DiagnosticFields } from './types'

export interface MonitoringConfig {
  pid: string
  endpoint: string
  env: 'daily' | 'prod'
  spaMode: 'history'
  collectors: Record<string, boolean>
  tracing: boolean
  evaluateApi: typeof evaluateApi
  beforeReport: ReportFilter
  filters: { resource: ((address: string) => boolean)[] }
  /** False keeps the vendor's console from switching collectors on again. */
  remoteConfig?: false
  user: { name?: string }
  properties: DiagnosticFields
}

/** `fieldTest`: a phone that runs against the test environment reports its audio and nothing else. */
export function buildMonitoringConfig(
  region: Region,
  account: MonitoringAccount,
  fieldTest: boolean,
): MonitoringConfig {
  const collect = !fieldTest
  return {
    pid: account.appId,
    endpoint: account.endpoint,
    env: fieldTest ? 'daily' : 'prod',
    spaMode: 'history',
    collectors: {
      perf: collect,
      webVitals: collect,
      api: collect,
      staticResource: collect,
      jsError: collect,
      consoleError: collect,
      action: collect && region !== 'global',
    },
    tracing: false,
    evaluateApi,
    beforeReport: fieldTest ? filterFieldTestReport : filterReport,
    filters: { resource: [isIgnoredResource] },
    ...(fieldTest ? { remoteConfig: false } : {}),
    user: {},
    properties: {},
  }
}

/** The configuration with what is known of the user now; what was known before stays. */
export function withIdentity(
  config: MonitoringConfig,
  region: Region,
  identity: ArmsIdentity,
  fieldTest: boolean,
): MonitoringConfig {
  const { userName, platform, version, properties } = identity
  return {
    ...config,
    user: { ...config.user, ...(userName ? { name: fieldTest ? `test:${userName}` : userName } : {}) },
    properties: {
      ...config.properties,
      region,
      ...getDiagnosticSuperProperties(),
      ...properties,
      ...(platform ? { platform } : {}),
      ...(version ? { version } : {}),
      ...(fieldTest ? { diagnostic_environment: 'test' } : {}),
    },
  }
}

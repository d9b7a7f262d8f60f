/** How the monitoring SDK is set up for a region, and for field tests on phones. */
import { evaluateApi } from './apiEvaluation'
import type { MonitoredIdentity, MonitoringSettings } from './monitoring'
import { filterFieldTestReport, filterReport, isIgnoredResource, type ReportFilter } from './reportFilters'

/**
 * User and properties sit at the top level beside the account's fields, which lets a later
 * identity be merged into the config that the vendor hands back.
 */
export interface MonitoringConfig extends MonitoredIdentity {
  pid: string
  endpoint: string
  env: 'daily' | 'prod'
  spaMode: 'history'
  collectors: Record<string, boolean>
  tracing: boolean
  evaluateApi: typeof evaluateApi
  beforeReport: ReportFilter
  /**
   * A filter answers true for an address that is to be left out.
   */
  filters: { resource: ((address: string) => boolean)[] }
  /** False keeps the vendor's console from switching collectors on again. */
  remoteConfig?: false
}

/**
 * The identity is spread last and supplies user and properties. The remoteConfig key exists only
 * for field tests; otherwise it is absent, not true.
 */
export function buildMonitoringConfig(
  { account, region, isFieldTest }: MonitoringSettings,
  identity: MonitoredIdentity,
): MonitoringConfig {
  // Switches all collectors at once; `action` also needs a region other than global. So production
  // in global runs six of the seven, and a field test none.
  const collect = !isFieldTest
  return {
    pid: account.appId,
    endpoint: account.endpoint,
    env: isFieldTest ? 'daily' : 'prod',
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
    beforeReport: isFieldTest ? filterFieldTestReport : filterReport,
    filters: { resource: [isIgnoredResource] },
    ...(isFieldTest ? { remoteConfig: false } : {}),
    ...identity,
  }
}

/** The client's one line to the monitoring service. */
import { isApp } from '@/core/platform'
import { classifyApiEnvironment, configuredBases, getCurrentRegion } from '@/core/region'
import { buildMonitoringConfig, withIdentity } from './monitoringConfig'
import { createMonitoringSdk, type MonitoringSdk } from './monitoringSdk'
import { quietly } from './quietly'
import { monitoringAccount } from './settings'
import type { ArmsIdentity, DiagnosticFields, MonitoringEvent, MonitoringEventKind } from './types'

export interface Monitoring {
  ensureArmsInitialized(identity?: ArmsIdentity): void
  trackArmsCustomEvent(name: string, properties: DiagnosticFields, kind?: MonitoringEventKind): boolean
  /** For reports that may come before the initialisation: they wait for it instead of being refused. */
  sendMonitoringEvent(event: Omit<MonitoringEvent, 'value'>): boolean
  getArmsSessionId(): string | undefined
  /** Region and user name joined by ":", or null before both are known to the service. */
  getArmsDiagnosticIdentity(): string | null
  /** The same with an empty name when there is none. */
  monitoringOwner(): string
}

export function createMonitoring(sdk: MonitoringSdk = createMonitoringSdk()): Monitoring {
  let state: 'off' | 'initialising' | 'initialised' = 'off'

  const isTestBuild = (): boolean => classifyApiEnvironment(configuredBases().apiBaseUrl) === 'test'
  /** Against the test environment only phones report, and only what field tests need. */
  const isFieldTest = (): boolean => isTestBuild() && isApp()
  const account = () => (isTestBuild() && !isApp() ? null : monitoringAccount(getCurrentRegion()))
  const userName = (): string => (state === 'initialised' ? (sdk.getConfig()?.user.name ?? '') : '')

  function applyIdentity(identity: ArmsIdentity): void {
    const region = getCurrentRegion()
    const fieldTest = isFieldTest()
    if (state === 'initialised') {
      const running = sdk.getConfig()
      if (running) sdk.setConfig(withIdentity(running, region, identity, fieldTest))
      return
    }
    // An initialisation that threw is not tried again: monitoring stays off for this page.
    const monitored = account()
    if (state === 'initialising' || !monitored) return
    state = 'initialising'
    const config = buildMonitoringConfig(region, monitored, fieldTest)
    sdk.init(withIdentity(config, region, identity, fieldTest), monitored.sdkUrl)
    state = 'initialised'
  }

  function sendMonitoringEvent(event: Omit<MonitoringEvent, 'value'>): boolean {
    return account() !== null && sdk.sendCustom({ ...event, value: 1 })
  }

  return {
    ensureArmsInitialized(identity = {}) {
      try {
        applyIdentity(identity)
      } catch (error) {
        console.debug('[ARMS] initialization or config update failed without blocking app startup:', error)
      }
    },
    trackArmsCustomEvent(name, properties, kind = {}) {
      if (state !== 'initialised') return false
      const { type = 'app_distribution', group = 'distribution_channel' } = kind
      try {
        return sendMonitoringEvent({ name, type, group, properties })
      } catch (error) {
        console.error('[ARMS] Track custom event failed:', error)
        return false
      }
    },
    sendMonitoringEvent,
    getArmsSessionId: () => quietly(() => (state === 'initialised' ? sdk.sessionId() : undefined), undefined),
    getArmsDiagnosticIdentity: () =>
      quietly(() => (userName() ? `${getCurrentRegion()}:${userName()}` : null), null),
    monitoringOwner: () => `${getCurrentRegion()}:${quietly(userName, '')}`,
  }
}

export const {
  ensureArmsInitialized,
  trackArmsCustomEvent,
  sendMonitoringEvent,
  getArmsSessionId,
  getArmsDiagnosticIdentity,
  monitoringOwner,
} = createMonitoring()

/**
 * The client's one way to the monitoring service. The service's own code comes only where an account is
 * configured, and later than the first reports: they wait here until it has arrived.
 */
import { isApp } from '../../platform/plugins'
import { classifyApiEnvironment, type Region } from '../../region/endpoints'
import { getCurrentRegion } from '../../region/region'
import { configuredBases } from '../../region/settings'
import { quietly } from '../quietly'
import { type MonitoringAccount, monitoringAccount } from './settings'
import { getDiagnosticSuperProperties } from './superProperties'
import type { ArmsIdentity, DiagnosticFields, MonitoringEvent, MonitoringEventKind } from '../types'

/** Whom and what every report names. */
export interface MonitoredIdentity {
  user: { name?: string }
  properties: DiagnosticFields
}

export interface MonitoringSettings {
  account: MonitoringAccount
  region: Region
  /** A phone that runs against the test environment reports its audio and nothing else. */
  isFieldTest: boolean
}

export interface MonitoringSdk {
  identify(identity: MonitoredIdentity): void
  sendCustom(event: MonitoringEvent): void
  sessionId(): string | undefined
}

type StartSdk = (settings: MonitoringSettings, identity: () => MonitoredIdentity) => Promise<MonitoringSdk>

const startSdk: StartSdk = async (...given) => (await import('./monitoringSdk')).startMonitoringSdk(...given)

const MAX_WAITING_EVENTS = 50

export function createMonitoring(start: StartSdk = startSdk) {
  let state: 'off' | 'started' | 'failed' = 'off'
  let sdk: MonitoringSdk | null = null
  let known: MonitoredIdentity = { user: {}, properties: {} }
  let waiting: MonitoringEvent[] = []

  function readSettings(): MonitoringSettings | null {
    const isTestBuild = classifyApiEnvironment(configuredBases().apiBaseUrl) === 'test'
    const region = getCurrentRegion()
    const account = isTestBuild && !isApp() ? null : monitoringAccount(region)
    return account && { account, region, isFieldTest: isTestBuild }
  }

  function learn(identity: ArmsIdentity, { region, isFieldTest }: MonitoringSettings): void {
    const { userName, platform, version, properties } = identity
    known = {
      user: userName ? { name: isFieldTest ? `test:${userName}` : userName } : known.user,
      properties: {
        ...known.properties,
        region,
        ...getDiagnosticSuperProperties(),
        ...properties,
        ...(platform ? { platform } : {}),
        ...(version ? { version } : {}),
        ...(isFieldTest ? { diagnostic_environment: 'test' } : {}),
      },
    }
  }

  async function begin(settings: MonitoringSettings): Promise<void> {
    state = 'started'
    try {
      const running = await start(settings, () => known)
      sdk = running
      for (const event of waiting) quietly(() => running.sendCustom(event), undefined)
    } catch (error) {
      // It is not tried again: monitoring stays off for this page.
      state = 'failed'
      console.debug('[ARMS] monitoring is not available:', error)
    }
    waiting = []
  }

  /** Also before the initialisation, for which these reports wait instead of being refused. */
  function sendMonitoringEvent(event: Omit<MonitoringEvent, 'value'> & Partial<MonitoringEvent>): boolean {
    if (state === 'failed' || !readSettings()) return false
    if (sdk) sdk.sendCustom({ value: 1, ...event })
    else if (waiting.length < MAX_WAITING_EVENTS) waiting.push({ value: 1, ...event })
    else return false
    return true
  }

  const userName = (): string => (state === 'started' && known.user.name) || ''

  return {
    /** Starts monitoring, and later tells it who uses the client. */
    ensureArmsInitialized(identity: ArmsIdentity = {}): void {
      try {
        const settings = readSettings()
        if (state === 'failed' || !settings) return
        learn(identity, settings)
        sdk?.identify(known)
        if (state === 'off') void begin(settings)
      } catch (error) {
        console.debug('[ARMS] initialization or config update failed without blocking app startup:', error)
      }
    },
    trackArmsCustomEvent(
      name: string,
      properties: DiagnosticFields,
      { type = 'app_distribution', group = 'distribution_channel' }: MonitoringEventKind = {},
    ): boolean {
      if (state !== 'started') return false
      try {
        return sendMonitoringEvent({ name, type, group, properties })
      } catch (error) {
        console.error('[ARMS] Track custom event failed:', error)
        return false
      }
    },
    sendMonitoringEvent,
    getArmsSessionId: (): string | undefined => quietly(() => sdk?.sessionId(), undefined),
    /** Region and user name joined by ":", or null before both are known to the service. */
    getArmsDiagnosticIdentity: (): string | null =>
      userName() ? `${getCurrentRegion()}:${userName()}` : null,
    /** The same with an empty name when there is none. */
    monitoringOwner: (): string => `${getCurrentRegion()}:${userName()}`,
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

/** The monitoring vendor's browser SDK behind the few calls that we make. */
import { fieldsOf } from '@shared/util/record'
import type { MonitoredIdentity, MonitoringSdk, MonitoringSettings } from './monitoring'
import { buildMonitoringConfig, type MonitoringConfig } from './monitoringConfig'
import type { MonitoringEvent } from '../types'
import { loadVendorScript } from './vendorScript'

/** What the vendor's script puts on the page. */
export interface MonitoringVendor {
  init(config: MonitoringConfig): void
  getConfig(): MonitoringConfig
  setConfig(config: MonitoringConfig): void
  sendCustom(event: MonitoringEvent): void
  getSession?(): unknown
}

declare global {
  interface Window {
    RumSDK?: { default?: MonitoringVendor }
  }
}

async function loadVendor(sdkUrl: string): Promise<MonitoringVendor> {
  await loadVendorScript(sdkUrl)
  const vendor = window.RumSDK?.default
  if (!vendor) throw new Error('The monitoring script brought no SDK')
  return vendor
}

/** `identity` is asked when the script has arrived: a user may have signed in meanwhile. */
export async function startMonitoringSdk(
  settings: MonitoringSettings,
  identity: () => MonitoredIdentity,
  load = loadVendor,
): Promise<MonitoringSdk> {
  const vendor = await load(settings.account.sdkUrl)
  vendor.init(buildMonitoringConfig(settings, identity()))
  return {
    identify({ user, properties }) {
      const config = vendor.getConfig()
      vendor.setConfig({
        ...config,
        user: { ...config.user, ...user },
        properties: { ...config.properties, ...properties },
      })
    },
    sendCustom: (event) => vendor.sendCustom(event),
    sessionId() {
      const session = vendor.getSession?.()
      const id = typeof session === 'string' ? session : fieldsOf(session).sessionId
      return typeof id === 'string' && id ? id : undefined
    },
  }
}

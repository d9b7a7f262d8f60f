/**
 * The monitoring vendor's browser SDK behind the few calls that we make. Its script arrives later than
 * the first reports: configuration and events wait here until it has.
 */
import type { MonitoringConfig } from './monitoringConfig'
import { quietly } from './quietly'
import type { MonitoringEvent } from './types'
import { fieldsOf } from './values'
import { loadVendorScript } from './vendorScript'

/** What the vendor's script puts on the page. */
export interface MonitoringVendor {
  init(config: MonitoringConfig): void
  getConfig(): MonitoringConfig
  setConfig(config: MonitoringConfig): void
  sendCustom(event: MonitoringEvent): void
  getSession?(): unknown
}

export interface MonitoringSdk {
  init(config: MonitoringConfig, sdkUrl: string): void
  getConfig(): MonitoringConfig | null
  setConfig(config: MonitoringConfig): void
  /** Whether the SDK took the event or will be given it. */
  sendCustom(event: MonitoringEvent): boolean
  sessionId(): string | undefined
}

declare global {
  interface Window {
    RumSDK?: { default?: MonitoringVendor }
  }
}

/**
 * Beyond this many the early events are kept and the newcomers refused: with 50 waiting,
 * `sendCustom` answers false for the 51st.
 */
const MAX_WAITING_EVENTS = 50

async function loadVendor(sdkUrl: string): Promise<MonitoringVendor> {
  await loadVendorScript(sdkUrl)
  const vendor = window.RumSDK?.default
  if (!vendor) throw new Error('The monitoring script brought no SDK')
  return vendor
}

export function createMonitoringSdk(
  load: (sdkUrl: string) => Promise<MonitoringVendor> = loadVendor,
): MonitoringSdk {
  let vendor: MonitoringVendor | null = null
  let pending: MonitoringConfig | null = null
  let failed = false
  let waiting: MonitoringEvent[] = []

  // Runs once the script is there. `init` gets the newest `pending`, so a `setConfig` made during
  // the load is already in it. `vendor` is set only after `init` has returned; if that throws, the
  // catch below turns monitoring off and no event reaches a half-started SDK.
  function start(arrived: MonitoringVendor): void {
    arrived.init(pending!)
    vendor = arrived
    const events = waiting
    waiting = []
    // Guarded one by one: an event on which the vendor throws costs neither the later ones nor,
    // through the catch in `init`, the whole SDK.
    for (const event of events) quietly(() => arrived.sendCustom(event), undefined)
  }

  return {
    init(config, sdkUrl) {
      pending = config
      load(sdkUrl)
        .then(start)
        .catch((error: unknown) => {
          // Nothing resets this flag, so later events are refused at once instead of filling a
          // queue that is no longer emptied.
          failed = true
          waiting = []
          console.debug('[ARMS] monitoring is not available:', error)
        })
    },
    // Until the vendor has started this is the waiting configuration, so a caller can read, extend
    // and set it again without knowing whether the script has arrived.
    getConfig: () => vendor?.getConfig() ?? pending,
    setConfig(config) {
      if (vendor) vendor.setConfig(config)
      else pending = config
    },
    sendCustom(event) {
      if (failed) return false
      if (vendor) vendor.sendCustom(event)
      else if (waiting.length < MAX_WAITING_EVENTS) waiting.push(event)
      else return false
      return true
    },
    sessionId() {
      const session = vendor?.getSession?.()
      // The session may be the id itself or an object that carries it as `sessionId`; an empty id
      // counts as none.
      const id = typeof session === 'string' ? session : fieldsOf(session).sessionId
      return typeof id === 'string' && id ? id : undefined
    },
  }
}

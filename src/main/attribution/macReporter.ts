import { findMacModule } from '../device/nativeParts'
import { loadNativeModule } from '../nativeModules/load'
import type { StartReporter } from './attribution'

const MODULE = 'rovuze_mac_appsflyer.node'

interface AttributionModule {
  initialize(devKey: string, appId: string, optionsJson: string): unknown
  setCustomerUserId(id: string): unknown
  logEvent(name: string, valuesJson: string): unknown
}

export const startMacReporter: StartReporter = async ({ devKey, appId, region }) => {
  const path = findMacModule(MODULE)
  if (!path) {
    throw new Error(
      `Packaged macOS AppsFlyer module not found: ${MODULE}. Build the module before packaging.`,
    )
  }
  const module = loadNativeModule(path) as AttributionModule
  await module.initialize(devKey, appId, JSON.stringify({ platform: 'mac', region }))
  return {
    setCustomerUserId: (id) => module.setCustomerUserId(id),
    logEvent: (name, values) => module.logEvent(name, JSON.stringify(values)),
  }
}

/** The monitoring account of a build. Without an application id nothing is loaded and nothing is sent. */
import { VENDOR_SCRIPTS } from '@shared/vendorScripts'
import type { Region } from '../../region/endpoints'

declare global {
  interface ImportMetaEnv {
    readonly VITE_ARMS_APP_ID_CN?: string
    readonly VITE_ARMS_APP_ID_GLOBAL?: string
    /** The collector to which a region's reports go. */
    readonly VITE_ARMS_ENDPOINT_CN?: string
    readonly VITE_ARMS_ENDPOINT_GLOBAL?: string
    /** Where the browser SDK is loaded from. */
    readonly VITE_ARMS_SDK_URL?: string
    /** A further production host of the global API that reports may name. */
    readonly VITE_API_HOST_GLOBAL_SECOND?: string
  }
}

export interface MonitoringAccount {
  appId: string
  endpoint: string
  sdkUrl: string
}

export function monitoringAccount(region: Region): MonitoringAccount | null {
  const env = import.meta.env
  const [appId, endpoint] =
    region === 'global'
      ? [env.VITE_ARMS_APP_ID_GLOBAL, env.VITE_ARMS_ENDPOINT_GLOBAL]
      : [env.VITE_ARMS_APP_ID_CN, env.VITE_ARMS_ENDPOINT_CN]
  return appId && endpoint
    ? { appId, endpoint, sdkUrl: env.VITE_ARMS_SDK_URL || VENDOR_SCRIPTS.monitoring }
    : null
}

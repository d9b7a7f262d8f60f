/*
 * Ties the channel names of the AppsFlyer calls to the bridge's method signatures. The casts act
 * on types alone; at run time each channel is its string.
 */
import type { AppsFlyerBridge } from './desktopApi'
import type { Channel } from './shellCalls'

export const DESKTOP_APPSFLYER_INIT = 'DESKTOP_APPSFLYER_INIT' as Channel<AppsFlyerBridge['init']>
export const DESKTOP_APPSFLYER_SET_CUSTOMER_USER_ID = 'DESKTOP_APPSFLYER_SET_CUSTOMER_USER_ID' as Channel<
  AppsFlyerBridge['setCustomerUserId']
>
export const DESKTOP_APPSFLYER_LOG_EVENT = 'DESKTOP_APPSFLYER_LOG_EVENT' as Channel<
  AppsFlyerBridge['logEvent']
>

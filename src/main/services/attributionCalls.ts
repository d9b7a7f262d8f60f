/*
 * Puts the three attribution channels on one shared attribution object, built when the service is
 * installed. What differs by platform is the reporter behind it: macOS has its own starter,
 * Windows gets one configured with an origin, a record file and a fetch function, and other
 * systems get one that rejects.
 */
import { join } from 'node:path'
import { app, net } from 'electron'
import {
  DESKTOP_APPSFLYER_INIT,
  DESKTOP_APPSFLYER_LOG_EVENT,
  DESKTOP_APPSFLYER_SET_CUSTOMER_USER_ID,
} from '@shared/desktopAppsFlyer'
import { isMac, isWindows } from '@shared/systemName'
import { createAttribution, type StartReporter } from '../attribution/attribution'
import { startMacReporter } from '../attribution/macReporter'
import { createWindowsReporter } from '../attribution/windowsReporter'
import type { Shell } from '../shell'
import { ATTRIBUTION_ORIGIN } from '../stage/build'

function reporterOfThisSystem(): StartReporter {
  if (isMac) return startMacReporter
  // Returned as a rejecting starter and not thrown here, so the service can be installed on any
  // system; the error appears only when something starts the reporter.
  if (!isWindows) return () => Promise.reject(new Error('AppsFlyer is not supported on this platform'))
  return createWindowsReporter({
    origin: ATTRIBUTION_ORIGIN,
    recordFile: join(app.getPath('appData'), 'rovuze', 'appsflyer-nativepc.json'),
    appVersion: app.getVersion(),
    // Unlike Node's own, it goes through the system's proxy.
    fetch: (address, request) => net.fetch(address, request),
  })
}

/**
 * The reporter is chosen once, at installation, and the user id and event calls reach the same
 * object as the initialising call.
 */
export function serveAttributionCalls({ channels }: Shell): void {
  const attribution = createAttribution(reporterOfThisSystem())
  channels.answer(DESKTOP_APPSFLYER_INIT, (_event, options) => attribution.initAppsFlyerShell(options))
  channels.answer(DESKTOP_APPSFLYER_SET_CUSTOMER_USER_ID, (_event, id) =>
    attribution.setAppsFlyerShellCustomerUserId(id),
  )
  channels.answer(DESKTOP_APPSFLYER_LOG_EVENT, (_event, event) => attribution.logAppsFlyerShellEvent(event))
}

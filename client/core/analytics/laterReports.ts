/**
 * Attribution and the Google tag are wanted only after the first screen stands, so their code is loaded
 * with the first call of each.
 */
import type { AnalyticsProperties } from './events'
import type * as GoogleTag from './googleTag'
import { googleTagAccount } from './settings'

const attribution = () => import('./attribution')
const googleTag = () => import('./googleTag')

/** Runs a report; where its code can't be had the report is lost, and its caller hears `otherwise`. */
export async function runReport<Module, Answer>(
  load: () => Promise<Module>,
  report: (module: Module) => Answer | Promise<Answer>,
  otherwise: Answer,
): Promise<Answer> {
  try {
    return await report(await load())
  } catch (error) {
    console.debug('[analytics] A report was lost:', error)
    return otherwise
  }
}

export const initAppsFlyer = (): Promise<boolean> =>
  runReport(attribution, (part) => part.initAppsFlyer(), false)

export const setAppsFlyerCustomerUserId = (id: string): Promise<boolean> =>
  runReport(attribution, (part) => part.setAppsFlyerCustomerUserId(id), false)

export const trackAppsFlyerEvent = (name: string, values?: AnalyticsProperties): Promise<boolean> =>
  runReport(attribution, (part) => part.trackAppsFlyerEvent(name, values), false)

export const trackAppsFlyerRegistration = (method: string): Promise<boolean> =>
  runReport(attribution, (part) => part.trackAppsFlyerRegistration(method), false)

export const requestIosTrackingAuthorization = (): Promise<unknown> =>
  runReport(attribution, (part) => part.requestIosTrackingAuthorization(), undefined)

/** Without an id there is no tag, and nothing to load for it. */
const withGoogleTag = async (report: (module: typeof GoogleTag) => void | Promise<void>): Promise<void> => {
  if (googleTagAccount().measurementId) await runReport(googleTag, report, undefined)
}

/** Called once by every page of the client; loads the tag as soon as the user has consented. */
export const initGoogleTag = (): Promise<void> => withGoogleTag((part) => part.initGoogleTag())

/** Sends a conversion event at most once per key, also across reloads. */
export const sendGa4EventOnce = (
  key: string,
  name: string,
  parameters?: AnalyticsProperties,
): Promise<void> => withGoogleTag((part) => part.sendGa4EventOnce(key, name, parameters))

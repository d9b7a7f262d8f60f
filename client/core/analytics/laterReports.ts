/**
 * Attribution, the Google tag and the reports on tasks are wanted only after the first screen stands, so
 * their code is loaded with the first call of each.
 */
import type { AnalyticsProperties, AnalyticsUserId } from './events'
import type * as GoogleTag from './googleTag'
import { googleTagAccount } from './settings'
import type { TaskEndFacts, TaskStartFacts } from './taskAnalytics'

const attribution = () => import('./attribution')
const googleTag = () => import('./googleTag')
const taskAnalytics = () => import('./taskAnalytics')

/** Runs a report; where its code can't be had the report is lost, and its caller hears `otherwise`. */
async function run<Module, Answer>(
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

export const initAppsFlyer = (): Promise<boolean> => run(attribution, (part) => part.initAppsFlyer(), false)

export const setAppsFlyerCustomerUserId = (id: string): Promise<boolean> =>
  run(attribution, (part) => part.setAppsFlyerCustomerUserId(id), false)

export const trackAppsFlyerEvent = (name: string, values?: AnalyticsProperties): Promise<boolean> =>
  run(attribution, (part) => part.trackAppsFlyerEvent(name, values), false)

export const trackAppsFlyerRegistration = (method: string): Promise<boolean> =>
  run(attribution, (part) => part.trackAppsFlyerRegistration(method), false)

export const requestIosTrackingAuthorization = (): Promise<unknown> =>
  run(attribution, (part) => part.requestIosTrackingAuthorization(), undefined)

/** Without an id there is no tag, and nothing to load for it. */
const withGoogleTag = async (report: (module: typeof GoogleTag) => void | Promise<void>): Promise<void> => {
  if (googleTagAccount().measurementId) await run(googleTag, report, undefined)
}

/** Called once by every page of the client; loads the tag as soon as the user has consented. */
export const initGoogleTag = (): Promise<void> => withGoogleTag((part) => part.initGoogleTag())

/** Sends a conversion event at most once per key, also across reloads. */
export const sendGa4EventOnce = (
  key: string,
  name: string,
  parameters?: AnalyticsProperties,
): Promise<void> => withGoogleTag((part) => part.sendGa4EventOnce(key, name, parameters))

export const trackTranslationTaskStarted = (userId: AnalyticsUserId, facts: TaskStartFacts): Promise<void> =>
  run(taskAnalytics, (part) => part.trackTranslationTaskStarted(userId, facts), undefined)

export const trackTranslationTaskCompleted = (facts: TaskEndFacts): Promise<void> =>
  run(taskAnalytics, (part) => part.trackTranslationTaskCompleted(facts), undefined)

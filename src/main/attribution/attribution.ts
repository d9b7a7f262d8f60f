/** Reports installs, sessions and chosen events. Every call answers a result; the key stays in memory. */
import type { AppsFlyerInitOptions, AppsFlyerResult } from '@shared/desktop/attribution'
import { fieldsOf } from '@shared/util/record'
import { errorText } from '../errorText'

/** One system's way to the attribution service, once it has been started. */
export interface AttributionReporter {
  setCustomerUserId(id: string): unknown
  logEvent(name: string, values: unknown): unknown
}

export type StartReporter = (options: AppsFlyerInitOptions) => Promise<AttributionReporter>

const trimmed = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

async function resultOf(work: () => unknown): Promise<AppsFlyerResult> {
  try {
    await work()
    return { success: true }
  } catch (error) {
    return { success: false, error: errorText(error) }
  }
}

export function createAttribution(startReporter: StartReporter) {
  let reporter: AttributionReporter | null = null
  /** Shared by calls that overlap, so that one installation is not counted twice. */
  let starting: Promise<AttributionReporter> | null = null

  function started(): AttributionReporter {
    if (!reporter) throw new Error('AppsFlyer is not initialized')
    return reporter
  }

  return {
    initAppsFlyerShell: (options: unknown) =>
      resultOf(async () => {
        if (reporter) return
        const given = fieldsOf(options)
        const [devKey, appId] = [trimmed(given.devKey), trimmed(given.appId)]
        if (!devKey || !appId) throw new Error('AppsFlyer dev key and app ID are required')
        starting ??= startReporter({ devKey, appId, region: trimmed(given.region) })
        try {
          reporter = await starting
        } finally {
          starting = null
        }
      }),

    setAppsFlyerShellCustomerUserId: (id: unknown) =>
      resultOf(() => {
        const running = started()
        if (!trimmed(id)) throw new Error('AppsFlyer customer user ID is required')
        return running.setCustomerUserId(trimmed(id))
      }),

    logAppsFlyerShellEvent: (event: unknown) =>
      resultOf(() => {
        const running = started()
        const { eventName, eventValues = {} } = fieldsOf(event)
        if (!trimmed(eventName)) throw new Error('AppsFlyer event name is required')
        return running.logEvent(trimmed(eventName), eventValues)
      }),
  }
}

/** Tells monitoring and analytics by which way this copy of the client was installed. */
import {
  AnalyticsEvent,
  type AnalyticsProperties,
  capturePostHogEvent,
  registerPostHogProperties,
} from '@/core/analytics'
import { type DiagnosticFields, ensureArmsInitialized, trackArmsCustomEvent } from '@/core/diagnostics'
import { getWebBuildVersion, getWebVersion, readTabText, writeTabMark } from '@/core/platform'
import { getCurrentRegion } from '@/core/region'

const EVENT = AnalyticsEvent.APP_DISTRIBUTION_CHANNEL_DETECTED
const DONE = '1'

export interface InstalledClient {
  platform: string | null
  distributionChannel: string | null
  installChannelRaw: string | null
  nativeAppVersion: string | null
  nativeAppVersionCode: number | null
  /** The version as people read it. */
  versionDisplay: string | null
  userName: string | null
}

function capture(lasting: AnalyticsProperties, facts: AnalyticsProperties): boolean {
  return registerPostHogProperties(lasting) && capturePostHogEvent(EVENT, facts)
}

/** Names the user to monitoring each time; the event itself counts once in a tab, for a platform and build. */
export function reportDistributionChannel(client: InstalledClient): void {
  const platform = client.platform || 'unknown'
  const lasting: DiagnosticFields = {
    distribution_channel: client.distributionChannel,
    install_channel_raw: client.installChannelRaw,
    native_app_version: client.nativeAppVersion,
    native_app_version_code: client.nativeAppVersionCode,
  }
  const facts: DiagnosticFields = {
    ...lasting,
    platform,
    web_version: getWebVersion(),
    build_version: getWebBuildVersion(),
    region: getCurrentRegion(),
  }
  ensureArmsInitialized({
    userName: client.userName,
    platform: client.platform,
    version: client.versionDisplay,
    properties: lasting,
  })

  const key = [EVENT, platform, getWebBuildVersion()].join(':')
  if (readTabText(`${key}:arms`) !== DONE) {
    trackArmsCustomEvent(EVENT, facts)
    writeTabMark(`${key}:arms`, DONE)
  }
  // Analytics may not be ready yet: then the next report tries again.
  if (readTabText(`${key}:posthog`) !== DONE && capture(lasting, facts)) writeTabMark(`${key}:posthog`, DONE)
}

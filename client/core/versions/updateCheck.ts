/** Asks whether an update is due, and acts on the answer in one of three ways. */
import type { AppUpdateInfo } from '../ui/dialogs'
import { getWebBuildVersion } from '../platform/build'
import { getLastSeenWebVersion, setLastSeenWebVersion } from '../platform/marks'
import { getCurrentLiveBundleVersion } from '../platform/native'
import type { DistributionChannel } from './channels'
import { isSilentDownloadDelivery } from './links'
import { downloadLiveUpdateBundle } from './liveUpdate'
import { markOffered, wasOffered } from './offers'
import { reconcileShellUpdateAdvance } from './shellAdvance'
import { isShellAutoUpdateAvailable } from './shellBridge'
import { startShellUpdate } from './shellUpdate'
import { openUpdateDialog } from './updateDialog'
import { appVersionApi } from './versionApi'

export interface RunningClient {
  platform: string
  distributionChannel: DistributionChannel
  appVersionCode: number | null
  appVersionName: string | null
}

/** A version code that the service once gave to bundles which must not be installed. */
const TRANSITIONAL_VERSION_CODE = 2025120800

const PHONES = ['ios', 'android']

async function findUpdate(client: RunningClient): Promise<AppUpdateInfo | null> {
  const { platform, distributionChannel, appVersionCode } = client
  const build = Number.parseInt(getWebBuildVersion(), 10)

  if (appVersionCode) {
    const query = { platform, distributionChannel, versionCode: appVersionCode }
    const update = await appVersionApi.checkUpdate(query)
    if (update) return update
  }
  if (PHONES.includes(platform)) {
    if (!build) return null
    return appVersionApi.checkUpdate({
      platform: 'mobile',
      distributionChannel,
      appPlatform: platform,
      versionCode: build,
    })
  }
  // Only the first start after a change of the web build asks, and never the very first start.
  const lastSeen = getLastSeenWebVersion()
  setLastSeenWebVersion(getWebBuildVersion())
  if (lastSeen === null || lastSeen === build) return null
  return appVersionApi.checkUpdate({
    platform: 'web',
    distributionChannel: 'official',
    versionCode: lastSeen,
  })
}

async function isUnwantedBundle({ platform, versionCode, versionName }: AppUpdateInfo): Promise<boolean> {
  if (platform !== 'mobile') return false
  if (versionCode === TRANSITIONAL_VERSION_CODE) {
    console.log('[update] skipped a transitional version')
    return true
  }
  const running = await getCurrentLiveBundleVersion()
  if (running === null || running !== versionName) return false
  console.log('[update] the offered bundle already runs')
  return true
}

const isSilentShellUpdate = (info: AppUpdateInfo, channel: DistributionChannel): boolean =>
  (info.platform === 'windows' || info.platform === 'mac') &&
  (channel === 'official' || (channel === 'microsoft_store' && info.platform === 'windows')) &&
  isSilentDownloadDelivery(info.desktopUpdateDelivery) &&
  isShellAutoUpdateAvailable()

async function actOnUpdate(info: AppUpdateInfo, client: RunningClient): Promise<void> {
  if (await isUnwantedBundle(info)) return
  if (isSilentShellUpdate(info, client.distributionChannel)) {
    return startShellUpdate(info, {
      resumeOnly: wasOffered(info),
      currentShellVersion: client.appVersionName,
      currentShellVersionCode: client.appVersionCode,
    })
  }
  if (wasOffered(info)) return
  markOffered(info)
  if (info.platform !== 'mobile') return openUpdateDialog(info)

  const capUpdateBundle = await downloadLiveUpdateBundle(info)
  // A bundle that nobody is forced to take is simply there at the next start.
  if (capUpdateBundle && info.isForceUpdate) openUpdateDialog({ ...info, capUpdateBundle })
}

export async function checkForUpdate(client: RunningClient): Promise<void> {
  void reconcileShellUpdateAdvance(client.platform, client.appVersionCode)
  try {
    const update = await findUpdate(client)
    if (update) await actOnUpdate(update, client)
  } catch (error) {
    // People are not told about a check that they didn't ask for.
    console.warn('[update] the update check failed', error)
  }
}

/** New web bundles of the phone shell: downloaded by its live-update plugin, used from a later start. */
import type { AppUpdateInfo, LiveUpdateBundle } from '../ui/dialogs'
import { PHONE_PLUGIN, phonePlugin } from '../platform/plugins'
import { parseUrl } from '@shared/util/url'

interface LiveUpdatePlugin {
  download(options: { url: string; version: string }): Promise<LiveUpdateBundle>
  /** Switches to the bundle at once; the web view reloads. */
  set(bundle: { id: string }): Promise<unknown>
  /** Switches to the bundle at the next start. */
  next(bundle: { id: string }): Promise<unknown>
  notifyAppReady(): Promise<unknown>
}

const plugin = (): LiveUpdatePlugin | null => phonePlugin<LiveUpdatePlugin>(PHONE_PLUGIN.liveUpdate)

/** Confirms that the running bundle started, or the shell would go back to the one before. */
export async function notifyLiveUpdateReady(): Promise<void> {
  try {
    await plugin()?.notifyAppReady()
  } catch (error) {
    console.warn('[cap-update] the running bundle could not be confirmed', error)
  }
}

/** False when there is no bundle, no phone shell, or the shell refused it: nothing was updated then. */
export async function applyLiveUpdateBundle(
  bundle: LiveUpdateBundle | null | undefined,
  now: boolean,
): Promise<boolean> {
  const updater = plugin()
  if (!updater || !bundle?.id) return false
  try {
    await (now ? updater.set({ id: bundle.id }) : updater.next({ id: bundle.id }))
    return true
  } catch (error) {
    console.error('[cap-update] the bundle could not be applied', error)
    return false
  }
}

const isHttps = (address: string): boolean => parseUrl(address)?.protocol === 'https:'

/**
 * Downloads a bundle and schedules it for the next start; null when either failed. The bundle will run
 * with all the rights of this client, so it is taken over a secured connection only.
 */
export async function downloadLiveUpdateBundle(info: AppUpdateInfo): Promise<LiveUpdateBundle | null> {
  const url = info.downloadUrl?.trim() ?? ''
  try {
    if (!isHttps(url)) throw new Error('bundle_address_not_https')
    const bundle = await plugin()?.download({ url, version: info.versionName ?? '' })
    return bundle && (await applyLiveUpdateBundle(bundle, false)) ? bundle : null
  } catch (error) {
    console.error('[cap-update] the bundle could not be downloaded', error)
    return null
  }
}

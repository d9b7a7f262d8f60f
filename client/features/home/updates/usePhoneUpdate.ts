/*
 * Runs the phone dialog on the UI store's state: `confirm` either applies a web bundle or opens
 * the page from which the app is installed. A failure shows an error and leaves the dialog open
 * for another try.
 */
import { ref, toRefs, watch } from 'vue'
import { GOOGLE_PLAY_URL, isGooglePlayDistribution } from '@/kit'
import { toast } from '@/kit/toast'
import { DOWNLOAD_PAGE_URL } from '@/core/region'
import { useUiStore } from '@/core/ui'
import { applyLiveUpdateBundle, type AppUpdateInfo, openUrlInOtherBrowser } from '@/core/versions'
import { t } from '@/locales'
import { afterClosing } from './afterClosing'

/**
 * The Play listing wins over any address in the offer; a blank address counts as none.
 */
const pageOf = ({ downloadUrl }: AppUpdateInfo): string =>
  isGooglePlayDistribution() ? GOOGLE_PLAY_URL : downloadUrl?.trim() || DOWNLOAD_PAGE_URL

/** The update of a phone app, which its store installs, or of the web bundle inside it. */
export function usePhoneUpdate() {
  const { showAppUpdateModal: isOpen, showAppUpdateModalInfo: info } = toRefs(useUiStore())
  const updating = ref(false)

  async function update(offer: AppUpdateInfo): Promise<void> {
    if (offer.platform === 'mobile') {
      // The shell reloads the page with the bundle, so there is nothing to close.
      if (!(await applyLiveUpdateBundle(offer.capUpdateBundle, true))) throw new Error('bundle_not_applied')
      return
    }
    await openUrlInOtherBrowser(pageOf(offer))
    if (!offer.isForceUpdate) isOpen.value = false
  }

  async function confirm(): Promise<void> {
    // A second press during a running update does nothing.
    if (!info.value || !isOpen.value || updating.value) return
    updating.value = true
    try {
      await update(info.value)
    } catch (error) {
      console.error('[AppUpdateDialog] the update failed:', error)
      toast.error(t('update.updateFailed'))
    } finally {
      updating.value = false
    }
  }

  watch(isOpen, (open) => open || (updating.value = false))
  // The offer goes after the delay, so its text stays while the dialog fades.
  afterClosing(isOpen, () => (info.value = null))

  return { isOpen, info, updating, confirm }
}

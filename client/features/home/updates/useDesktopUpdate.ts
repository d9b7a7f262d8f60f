/*
 * Joins the desktop dialog's state in the UI store with the shell's package, and returns what the
 * dialog shows along with `confirm`. Confirming gathers the facts, lets
 * `decideDesktopUpdateAction` choose, then closes the dialog, opens the download page, or
 * downloads and installs. Anything raised on the way leads to an error message and the download
 * page. Opening starts from a clean shell state; the offer itself is cleared only after the
 * closing delay.
 */
import { computed, ref, toRefs, watch } from 'vue'
import { toast } from '@/kit/toast'
import { useUiStore } from '@/core/ui'
import {
  type AppUpdateInfo,
  getShellUpdateProgressPercent,
  isShellAutoUpdateAvailable,
  isSilentDownloadDelivery,
  openUrlInOtherBrowser,
  resolveDesktopDownloadUrl,
} from '@/core/versions'
import { t } from '@/locales'
import { afterClosing } from './afterClosing'
import { decideDesktopUpdateAction } from './decisions'
import { useShellPackage } from './useShellPackage'

const warn = (what: string) => (error: unknown) => console.warn(`[AppUpdateDesktopDialog] ${what}:`, error)

/** The update of the desktop shell, by its own updater or by hand, and the notes of a new web build. */
export function useDesktopUpdate() {
  const { showAppUpdateDesktopModal: isOpen, showAppUpdateDesktopModalInfo: info } = toRefs(useUiStore())
  const shell = useShellPackage()
  const updating = ref(false)

  const isShellUpdate = computed(() => info.value?.platform === 'windows' || info.value?.platform === 'mac')
  const isSilent = computed(() => isSilentDownloadDelivery(info.value?.desktopUpdateDelivery))
  // Either word is enough, the shell's or the offer's, and both spare the download.
  const updateReady = computed(() => shell.isDownloaded.value || info.value?.shellUpdateReady === true)
  const mayUpdateItself = (): boolean => isShellUpdate.value && isSilent.value && isShellAutoUpdateAvailable()

  async function openDownloadPage(offer: AppUpdateInfo): Promise<void> {
    await openUrlInOtherBrowser(resolveDesktopDownloadUrl(offer.downloadUrl, offer.desktopUpdateDelivery))
    // A forced offer stays open, even though its page has been opened.
    if (!offer.isForceUpdate) isOpen.value = false
  }

  async function update(offer: AppUpdateInfo): Promise<void> {
    // Asked again, since the package may have arrived after the dialog opened; it is then
    // installed without a download.
    if (mayUpdateItself()) await shell.readStatus()
    const action = decideDesktopUpdateAction({
      isDesktopShellUpdate: isShellUpdate.value,
      isSilentDelivery: isSilent.value,
      capabilityEnabled: isShellAutoUpdateAvailable(),
      statusSupported: shell.status.value?.supported === true,
      updateReady: updateReady.value,
    })
    if (action === 'close') return void (isOpen.value = false)
    if (action === 'open_fallback') return openDownloadPage(offer)
    if (action === 'start_update') await shell.download(offer)
    await shell.install(offer)
  }

  async function confirm(): Promise<void> {
    // Held for the whole run, as `info` can be emptied while the update is waiting.
    const offer = info.value
    // `updating` keeps a second click from starting a second download.
    if (!offer || !isOpen.value || updating.value) return
    updating.value = true
    try {
      await update(offer)
    } catch (error) {
      console.error('[AppUpdateDesktopDialog] the update failed:', error)
      toast.error(t('update.updateFailed'))
      // If the page fails as well, that is only logged, so `confirm` does not reject.
      await openDownloadPage(offer).catch(warn('the download page did not open'))
    } finally {
      updating.value = false
    }
  }

  watch(
    isOpen,
    (open) => {
      if (!open) return void (updating.value = false)
      // A package known from an earlier offer would otherwise make this one look ready.
      shell.forget()
      if (isShellUpdate.value && isShellAutoUpdateAvailable()) {
        shell.readStatus().catch(warn('the shell gave no status'))
      }
    },
    { immediate: true },
  )
  afterClosing(isOpen, () => {
    info.value = null
    shell.forget()
  })

  return {
    isOpen,
    info,
    updating,
    updateReady,
    isShellUpdate,
    /** A download that has failed has no progress, whatever figure it had reached. */
    percent: computed(() =>
      shell.status.value?.phase === 'error' ? null : getShellUpdateProgressPercent(shell.status.value),
    ),
    willRestart: computed(() => mayUpdateItself() && shell.status.value?.supported !== false),
    confirm,
  }
}

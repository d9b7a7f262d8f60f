/** Opens the dialog that offers an update. */
import { watch } from 'vue'
import { lostWithPage } from '../meeting'
import type { AppUpdateInfo } from '../ui/dialogs'
import { useUiStore } from '../ui/uiStore'

let stopWaiting: (() => void) | undefined

function show(info: AppUpdateInfo): void {
  const ui = useUiStore()
  switch (info.platform) {
    case 'ios':
    case 'android':
    case 'mobile':
      ui.showAppUpdateModalInfo = info
      ui.showAppUpdateModal = true
      break
    case 'windows':
    case 'mac':
    case 'web':
      ui.showAppUpdateDesktopModalInfo = info
      ui.showAppUpdateDesktopModal = true
  }
}

/** The dialog would cover a running meeting or its only text, and the forced one can't even be closed. */
export function openUpdateDialog(info: AppUpdateInfo): void {
  stopWaiting?.()
  const isHeld = (): boolean => lostWithPage() !== null
  if (isHeld()) stopWaiting = watch(isHeld, () => show(info), { once: true })
  else show(info)
}

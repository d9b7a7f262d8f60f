/** Opens the dialog that offers an update. */
import { watch } from 'vue'
import { meetingPort } from '../meeting'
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

/** The dialog of a forced update can't be closed and would cover End, so it waits for the meeting to be over. */
export function openUpdateDialog(info: AppUpdateInfo): void {
  stopWaiting?.()
  const mustWait = (): boolean => info.isForceUpdate === true && meetingPort.isInMeeting()
  if (mustWait()) stopWaiting = watch(mustWait, () => show(info), { once: true })
  else show(info)
}

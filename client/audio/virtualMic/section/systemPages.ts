/** Pages of the system and of others that help to set a virtual microphone up. */
import { toast } from '@/kit/toast'
import { desktopApi, isDesktop } from '@/core/platform'
import type { MessageKey, t as lookUp } from '@/locales'

/** Its maker has the virtual cable for Windows and for macOS on one page. */
export const VIRTUAL_CABLE_URL = 'https://vb-audio.com/Cable/'
const SYSTEM_PREFERENCES = 'x-apple.systempreferences:com.apple.preference'

export function createSystemPages(t: typeof lookUp) {
  const opener = (open: () => Promise<unknown> | undefined, failure: MessageKey) => async () => {
    if (!isDesktop()) return
    try {
      await open()
    } catch (error) {
      console.error('[AudioSourceDialog] A page was not opened:', error)
      toast.warning(t(failure))
    }
  }
  const openAddress = (url: string) => () => desktopApi()?.openExternalUrl?.(url)

  return {
    handleOpenVirtualMicInstaller: opener(
      openAddress(VIRTUAL_CABLE_URL),
      'audioSource.virtualMicOpenInstallerFailed',
    ),
    handleOpenMacSystemAudioSettings: opener(
      openAddress(`${SYSTEM_PREFERENCES}.security?Privacy_ScreenCapture`),
      'audioSource.virtualMicOpenSettingsFailed',
    ),
    handleOpenMacAudioMidiSetup: opener(
      () => desktopApi()?.openMacAudioMidiSetup?.(),
      'audioSource.virtualMicMacOpenAudioMidiFailed',
    ),
    handleOpenSoundSettings: opener(
      openAddress(`${SYSTEM_PREFERENCES}.sound`),
      'audioSource.virtualMicOpenSettingsFailed',
    ),
  }
}

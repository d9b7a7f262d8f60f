/*
 * Connects audio to the rest of the program: a window event becomes a warning toast, and the
 * virtual microphone port gets two handlers. Each imports the relay module when called, so a
 * failed import rejects that call's promise.
 */
import { windowsVirtualMicPort } from '@/core/flags'
import { connectPort } from '@/core/port'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { SHARE_ENDED_EVENT } from './sources/browserShare'

export function installAudio(): void {
  window.addEventListener(SHARE_ENDED_EVENT, () => toast.warning(t('audio.shareEnded')))
  connectPort(windowsVirtualMicPort, {
    async stopWindowsSystemVirtualMicRelayForRemoteDisable() {
      const { stopWindowsSystemVirtualMicRelayForRemoteDisable: stop } =
        await import('./virtualMic/windowsRelay')
      await stop()
    },
    async ensureWindowsSystemVirtualMicRelay(preferences) {
      const { ensureWindowsSystemVirtualMicRelay: ensure } = await import('./virtualMic/windowsRelay')
      await ensure(preferences)
    },
  })
}

import { windowsVirtualMicPort } from '@/core/flags'
import { connectPort } from '@/core/port'

export function installAudio(): void {
  connectPort(windowsVirtualMicPort, {
    async stopWindowsSystemVirtualMicRelayForRemoteDisable() {
      const { stopWindowsSystemVirtualMicRelayForRemoteDisable: stop } = await import('./virtualMic')
      await stop()
    },
    async ensureWindowsSystemVirtualMicRelay(preferences) {
      const { ensureWindowsSystemVirtualMicRelay: ensure } = await import('./virtualMic')
      await ensure(preferences)
    },
  })
}

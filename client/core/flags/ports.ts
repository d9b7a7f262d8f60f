import type { AudioSourceConfig } from '../deviceSettings/types'
import { definePort } from '@/core/port'

/** The relay of spoken translations into the Windows virtual microphone follows the service's switch. */
export interface WindowsVirtualMicPort {
  stopWindowsSystemVirtualMicRelayForRemoteDisable(): void | Promise<void>
  ensureWindowsSystemVirtualMicRelay(preferences: () => AudioSourceConfig): void | Promise<void>
}

export const windowsVirtualMicPort = definePort<WindowsVirtualMicPort>({
  stopWindowsSystemVirtualMicRelayForRemoteDisable: () => undefined,
  ensureWindowsSystemVirtualMicRelay: () => undefined,
})

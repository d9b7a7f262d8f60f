/*
 * On the desktop, loads the version information, then the virtual microphone module, and runs the
 * macOS step before the Windows one. The first failure is logged and skips the steps after it.
 */
import { useUserConfigStore } from '@/core/deviceSettings'
import { isDesktop } from '@/core/platform'
import { useVersionStore } from '@/core/versions'
import { withAllTexts } from '@/locales'

/** Reconnects the virtual microphones that were on when the application was closed. */
export async function startDesktopServices(): Promise<void> {
  if (!isDesktop()) return
  try {
    await useVersionStore().initVersionInfo()
    // Read anew at each call: the macOS step gets the present value, the Windows relay the
    // function itself.
    const audioSource = () => useUserConfigStore().config.audioSource
    const virtualMic = await withAllTexts(() => import('@/audio/virtualMic'))
    await virtualMic.ensureMacSystemVirtualMicConnected(audioSource(), { forceRestart: true })
    await virtualMic.ensureWindowsSystemVirtualMicRelay(audioSource)
  } catch (error) {
    console.error('[App]', error)
  }
}

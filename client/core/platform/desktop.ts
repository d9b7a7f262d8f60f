/** The desktop shell: typed access to its bridge, and what it says about the machine. */
import type { ShellSystemInfo } from '@shared/desktop/system'
import type { DesktopApi } from '@shared/desktopApi'

declare global {
  interface Window {
    desktopAPI?: DesktopApi
  }
}

/**
 * The shell's bridge, or null outside the desktop shell. Any member may be missing: test it first. The
 * machine's system is known from here alone, so a shell that is told to name another one is believed.
 */
export const desktopApi = (): DesktopApi | null =>
  (typeof window === 'undefined' ? undefined : window.desktopAPI) ?? null

export const isDesktop = (): boolean => desktopApi() !== null

/** The shell's system information, or null outside the desktop shell and when the shell fails. */
export async function getDesktopSystemInfo(): Promise<ShellSystemInfo | null> {
  try {
    return (await desktopApi()?.getSystemInfo?.()) ?? null
  } catch (error) {
    console.warn('[platform] The shell gave no system information:', error)
    return null
  }
}

export const isDesktopMac = async (): Promise<boolean> =>
  (await getDesktopSystemInfo())?.platform === 'darwin'

import { isWindows } from '@shared/systemName'
import { resolveWindowsHelper } from '../device/nativeParts'
import { loadNativeModule } from './load'

/** Opens the share sheet of Windows. */
interface WindowsShareModule {
  show(windowHandle: Buffer, title: string, text: string): unknown
}

let loaded: WindowsShareModule | null | undefined

function load(): WindowsShareModule | null {
  if (!isWindows) return null
  try {
    const module = loadNativeModule(resolveWindowsHelper('rovuze_windows_share.node'))
    if (typeof (module as Partial<WindowsShareModule> | null)?.show !== 'function') {
      throw new TypeError('Missing Windows share method')
    }
    return module as WindowsShareModule
  } catch (error) {
    console.warn('[windowsShare] 系统分享不可用', error)
    return null
  }
}

/** Tried once: a module that didn't load won't later. */

export function loadWindowsShareModule(): WindowsShareModule | null {
  if (loaded === undefined) loaded = load()
  return loaded
}

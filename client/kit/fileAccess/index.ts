import { desktopApi } from '@/core/platform'

/** Only the sandboxed store build of the desktop shell limits the access to files. */
export function hasMasFileAccess(key: 'downloadsReadWrite' | 'userSelectedReadWrite'): boolean {
  const granted = desktopApi()?.masFileAccessCapabilities
  return !granted || granted[key] === true
}

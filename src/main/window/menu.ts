import { Menu } from 'electron'
import { isMac } from '@shared/systemName'

/**
 * Electron's own menu offers Reload and the developer tools. On macOS the shortcuts for copying, hiding,
 * closing and quitting work only through a menu, so the usual ones stay there.
 */
export function installReleaseMenu(isDevelopment: boolean): void {
  if (isDevelopment) return
  const roles = ['appMenu', 'fileMenu', 'editMenu', 'windowMenu'] as const
  Menu.setApplicationMenu(isMac ? Menu.buildFromTemplate(roles.map((role) => ({ role }))) : null)
}

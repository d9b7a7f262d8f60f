import { app, type BrowserWindow, Menu, type MenuItemConstructorOptions } from 'electron'
import { isMac } from '@shared/systemName'
import { textsFor } from './texts'

/**
 * Electron's own menu offers Reload and the developer tools. On macOS the shortcuts for copying, hiding,
 * closing and quitting work only through a menu, so the usual ones stay there.
 */
export function installReleaseMenu(isDevelopment: boolean): void {
  if (isDevelopment) return
  const roles = ['appMenu', 'fileMenu', 'editMenu', 'windowMenu'] as const
  Menu.setApplicationMenu(isMac ? Menu.buildFromTemplate(roles.map((role) => ({ role }))) : null)
}

/** What people look for under the right mouse button, where Electron itself shows nothing. */
export function offerTextMenu(window: BrowserWindow): void {
  const show = (items: MenuItemConstructorOptions[]): void => Menu.buildFromTemplate(items).popup({ window })
  window.webContents.on('context-menu', (_event, { isEditable, selectionText, editFlags }) => {
    const { cut, copy, paste, selectAll } = textsFor(app.getLocale()).menu
    const copying = { role: 'copy', label: copy, enabled: editFlags.canCopy } as const
    if (!isEditable) return selectionText.trim() ? show([copying]) : undefined
    show([
      { role: 'cut', label: cut, enabled: editFlags.canCut },
      copying,
      { role: 'paste', label: paste, enabled: editFlags.canPaste },
      { type: 'separator' },
      { role: 'selectAll', label: selectAll, enabled: editFlags.canSelectAll },
    ])
  })
}

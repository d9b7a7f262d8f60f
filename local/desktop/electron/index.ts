/**
 * The module `electron` for the calls that the shell makes, on an installed Chromium. Its members are typed
 * after Electron's own, so both say the same to the type check.
 */
export { app } from './app'
export { autoUpdater } from './autoUpdater'
export { ipcMain } from './ipc'
export { nativeTheme } from './nativeTheme'
export { net } from './net'
export { protocol } from './privateSchemes'
export { screen } from './screen'
export { session } from './session'
export {
  clipboard,
  ClipboardItem,
  desktopCapturer,
  dialog,
  Menu,
  nativeImage,
  shell,
  systemPreferences,
} from './system'
export { utilityProcess } from './utilityProcess'
export { BrowserWindow } from './window'

/*
 * Maps names of Electron's types to the types of the objects that take their place in this folder.
 * They are read from the module's own exports, so a member added or dropped there shows here
 * without an edit. As the imports are of types alone, nothing here runs.
 */
import type * as electron from './index'
import type { ParentPort } from './utilityProcess'
import type { WebContents } from './webContents'

type Module = typeof electron
type Session = Module['session']['defaultSession']

/** For each type of Electron's that the shell uses, what takes its place. A test looks for missing members. */
export interface StandIns {
  App: Module['app']
  AutoUpdater: Module['autoUpdater']
  BrowserWindow: electron.BrowserWindow
  Clipboard: Module['clipboard']
  CommandLine: Module['app']['commandLine']
  DesktopCapturer: Module['desktopCapturer']
  Dialog: Module['dialog']
  Dock: Module['app']['dock']
  IpcMain: Module['ipcMain']
  /**
   * Electron has one type for the maker and what it makes; here they are two objects, so both are
   * joined.
   */
  Menu: Module['Menu'] & ReturnType<Module['Menu']['buildFromTemplate']>
  NativeImage: Module['nativeImage'] & ReturnType<Module['nativeImage']['createFromBuffer']>
  NativeTheme: Module['nativeTheme']
  Net: Module['net']
  ParentPort: ParentPort
  Protocol: Module['protocol']
  Screen: Module['screen']
  Session: Module['session'] & Session
  Shell: Module['shell']
  SystemPreferences: Module['systemPreferences']
  UtilityProcess: Module['utilityProcess'] & ReturnType<Module['utilityProcess']['fork']>
  WebContents: WebContents
  WebFrameMain: WebContents['mainFrame']
  WebRequest: Session['webRequest']
}

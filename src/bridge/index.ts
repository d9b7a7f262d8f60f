/** Runs before the scripts of every page of the shell's windows, apart from them. */
import { contextBridge } from 'electron'
import { systemName } from '@shared/systemName'
import { createDesktopBridge } from './desktopBridge'

contextBridge.exposeInMainWorld(
  'desktopAPI',
  createDesktopBridge({ platform: systemName, isMacStoreBuild: process.mas }),
)

import type { BrowserWindow, IpcMainEvent, IpcMainInvokeEvent } from 'electron'
import { originOf } from './stage/appUrl'

export type ChannelEvent = Pick<IpcMainInvokeEvent | IpcMainEvent, 'sender' | 'senderFrame'>

/** Whether a call comes from the window's own page: its main frame, still at the application's origin. */
export function isAppOriginMainFrame(
  { sender, senderFrame }: ChannelEvent,
  window: BrowserWindow | null,
  appOrigin: string,
): boolean {
  if (!window || window.isDestroyed() || sender !== window.webContents) return false
  return senderFrame !== null && senderFrame === sender.mainFrame && originOf(senderFrame.url) === appOrigin
}

/** Small calls about the main window. */
import type { BrowserWindow } from 'electron'
import { MAC_PIP_CONTROL_ACTION_CHANNEL } from '@shared/macPipShared'
import { SHELL_CALL } from '@shared/shellCalls'
import { isMac } from '@shared/systemName'
import type { Shell } from '../shell'

/** On macOS also above full-screen applications, on every space. */
export function keepOnTop(window: BrowserWindow, isOnTop: boolean): void {
  if (isMac) window.setVisibleOnAllWorkspaces(isOnTop, { visibleOnFullScreen: isOnTop })
  if (isMac && isOnTop) window.setAlwaysOnTop(true, 'screen-saver', 1)
  else window.setAlwaysOnTop(isOnTop)
  if (isOnTop) window.moveTop()
}

export function serveWindowCalls({ channels, windows }: Shell): void {
  channels.answer(
    SHELL_CALL.SET_ALWAYS_ON_TOP,
    (_event, isOnTop) => {
      if (!windows.main) return false
      keepOnTop(windows.main, Boolean(isOnTop))
      return true
    },
    { failure: '设置置顶失败:' },
  )
  channels.answer(SHELL_CALL.GET_ALWAYS_ON_TOP, () => windows.main?.isAlwaysOnTop() ?? false, {
    failure: '获取置顶状态失败:',
  })
  channels.answer(SHELL_CALL.WINDOW_RELOAD, () => (windows.main ? windows.main.reload() : false), {
    failure: 'reload失败:',
  })
  channels.answer(SHELL_CALL.GET_FEATURE_FLAGS, () => ({ supportsTitleBarOverlay: true }), {
    failure: '获取功能标志失败:',
  })
  channels.answer(SHELL_CALL.MAC_PIP_TOGGLE_PLAY_PAUSE, () => {
    if (!windows.main) return false
    windows.main.webContents.send(MAC_PIP_CONTROL_ACTION_CHANNEL, 'toggle-play-pause')
    return true
  })
}

/*
 * Connects the floating caption window to its channels. One controller is created at installation
 * and holds the state that opening, syncing, bounds and closing all work on, with a bounds file in
 * the userData folder. Two channels go the other way and act on the main window: one brings it
 * back, the other passes a playback command to its page.
 */
import { join } from 'node:path'
import { app } from 'electron'
import { MAC_PIP_CONTROL_ACTION_CHANNEL } from '@shared/macPipShared'
import { SHELL_CALL } from '@shared/shellCalls'
import { createFloatingWindow } from '../floating/floatingWindow'
import type { Shell } from '../shell'
import { bringForward } from '../window/mainWindow'
import { tellPage } from '../window/shellWindows'

export function serveFloatingCalls(shell: Shell): void {
  const { channels, windows } = shell
  const floating = createFloatingWindow(shell, join(app.getPath('userData'), 'desktop-pip-bounds.json'))

  channels.answer(SHELL_CALL.OPEN_MAC_PIP_WINDOW, (_event, state) => floating.open(state), {
    failure: '打开 macOS PiP 悬浮字幕失败:',
  })
  channels.answer(SHELL_CALL.CLOSE_MAC_PIP_WINDOW, floating.close, {
    failure: '关闭 macOS PiP 悬浮字幕失败:',
  })
  channels.answer(SHELL_CALL.SYNC_MAC_PIP_STATE, (_event, state) => floating.sync(state), {
    failure: '同步 macOS PiP 悬浮字幕失败:',
  })
  channels.answer(SHELL_CALL.GET_MAC_PIP_WINDOW_OPEN, floating.isOpen)
  channels.answer(SHELL_CALL.GET_MAC_PIP_STATE, floating.getState)
  channels.answer(SHELL_CALL.GET_MAC_PIP_BOUNDS, floating.getBounds)
  channels.answer(SHELL_CALL.SET_MAC_PIP_BOUNDS, (_event, bounds) => floating.setBounds(bounds))
  channels.answer(
    SHELL_CALL.FOCUS_MAIN_WINDOW_FROM_PIP,
    () => {
      // Closed before the main window is looked for, so the floating window goes even if there is
      // nothing to return to; the answer is then false.
      floating.close()
      if (windows.main) bringForward(windows.main)
      return windows.main !== null
    },
    { failure: '从 macOS PiP 恢复主窗口失败:' },
  )
  channels.answer(SHELL_CALL.MAC_PIP_TOGGLE_PLAY_PAUSE, () => {
    tellPage(windows.main, MAC_PIP_CONTROL_ACTION_CHANNEL, 'toggle-play-pause')
    // Says only that a main window exists, not that its page acted on the command.
    return windows.main !== null
  })
}

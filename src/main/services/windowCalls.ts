/** Small calls about the main window. */
import { SHELL_CALL } from '@shared/shellCalls'
import type { Shell } from '../shell'
import { keepOnTop } from '../window/keepOnTop'

export function serveWindowCalls({ channels, windows }: Shell): void {
  channels.answer(
    SHELL_CALL.SET_ALWAYS_ON_TOP,
    (_event, isOnTop) => {
      // False tells the page that there was no window to change; true means that the setting was
      // passed on.
      if (!windows.main) return false
      keepOnTop(windows.main, Boolean(isOnTop))
      return true
    },
    { failure: '设置置顶失败:' },
  )
  channels.answer(SHELL_CALL.GET_ALWAYS_ON_TOP, () => windows.main?.isAlwaysOnTop() ?? false, {
    failure: '获取置顶状态失败:',
  })
  // Answers false without a window, and otherwise whatever reload returns, which is undefined. A
  // caller must therefore compare with false and not test for a truthy value.
  channels.answer(SHELL_CALL.WINDOW_RELOAD, () => (windows.main ? windows.main.reload() : false), {
    failure: 'reload失败:',
  })
  channels.answer(SHELL_CALL.GET_FEATURE_FLAGS, () => ({ supportsTitleBarOverlay: true }), {
    failure: '获取功能标志失败:',
  })
}

/** Sound that only Windows lets an application have. */
import { SHELL_CALL } from '@shared/shellCalls'
import { isWindows } from '@shared/systemName'
import type { ChannelRules } from '../channels'
import { installVirtualMicDriver } from '../nativeSound/windows/driverInstall'
import { virtualMicRelay } from '../nativeSound/windows/relay'
import { windowsSystemAudio } from '../nativeSound/windows/systemAudio'
import { readWindowsVirtualMicStatus } from '../nativeSound/windows/virtualMicStatus'
import type { Shell } from '../shell'

/**
 * Shared by the virtual microphone channels, so that they differ only in their failure text and
 * are all kept to the main window. The system audio channels below do not have this restriction.
 */
const virtualMicRules = (failure: string): ChannelRules => ({
  failure,
  isMainWindowOnly: true,
  refusal: 'Invalid virtual microphone window',
})

export function serveWindowsSound({ channels, windows, quitStops, captures }: Shell): void {
  channels.answer(
    SHELL_CALL.START_WINDOWS_SYSTEM_AUDIO_EXCLUDING_SELF,
    () => windowsSystemAudio.start(windows.main),
    { failure: '启动 Windows 排除本应用的系统音频捕获失败:' },
  )
  // Turns the end of the stop into true, so the page's promise settles only after the capture has
  // stopped.
  channels.answer(
    SHELL_CALL.STOP_WINDOWS_SYSTEM_AUDIO_EXCLUDING_SELF,
    () => windowsSystemAudio.stop().then(() => true),
    { failure: '停止 Windows 排除本应用的系统音频捕获失败:' },
  )

  channels.answer(
    SHELL_CALL.GET_WINDOWS_VIRTUAL_MIC_STATUS,
    readWindowsVirtualMicStatus,
    virtualMicRules('获取 Windows 虚拟麦克风状态失败:'),
  )
  channels.answer(
    SHELL_CALL.INSTALL_WINDOWS_VIRTUAL_MIC_DRIVER,
    installVirtualMicDriver,
    virtualMicRules('安装 Windows 虚拟麦克风驱动失败:'),
  )
  channels.answer(
    SHELL_CALL.SET_WINDOWS_VIRTUAL_MIC_ENABLED,
    async (_event, enabled) => {
      // Waits for the relay before reading the status, so the answer shows the state after the
      // change. On other systems the relay is left alone and the page just gets the status.
      if (isWindows) await (enabled ? virtualMicRelay.start() : virtualMicRelay.stop())
      return readWindowsVirtualMicStatus()
    },
    virtualMicRules('切换 Windows 虚拟麦克风失败:'),
  )

  // The channels above exist on every system, but only Windows has helpers to stop at quitting or
  // a capture to list.
  if (!isWindows) return
  captures.push(windowsSystemAudio)
  // Both stop functions are passed without their objects, so they must keep working without
  // "this".
  quitStops.push(
    {
      warning: '[windowsSystemAudio] 应用退出时停止排除本应用的系统音频捕获失败:',
      stop: windowsSystemAudio.stop,
    },
    { warning: '[windowsVirtualMic] 应用退出时停止 relay 失败:', stop: virtualMicRelay.stop },
  )
}

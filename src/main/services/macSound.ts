/** Sound that only macOS lets an application have. */
import { shell, systemPreferences } from 'electron'
import { SHELL_CALL } from '@shared/shellCalls'
import { isMac } from '@shared/systemName'
import {
  buildMacVirtualMicStatus,
  setMacTranslationMicEnabled,
  startMacSystemAudioExcludingSelf,
  stopMacSystemAudioExcludingSelf,
  stopMacTranslationMic,
} from '../nativeSound/mac/tapDevices'
import { macVoiceMic } from '../nativeSound/mac/voiceMic'
import type { Shell } from '../shell'

const AUDIO_MIDI_SETUP = '/System/Applications/Utilities/Audio MIDI Setup.app'

/**
 * Ends in one of three ways: false when this is not macOS, true when the program was opened, and
 * an error when macOS refused.
 */
async function openAudioMidiSetup(): Promise<boolean> {
  if (!isMac) return false
  // openPath does not reject on failure; it resolves with an error message, which has to be turned
  // into an exception for the channel's failure text to apply.
  const failure = await shell.openPath(AUDIO_MIDI_SETUP)
  if (failure) throw new Error(failure)
  return true
}

/**
 * Installs the channels on every system, but registers captures and quit stops on macOS only.
 */
export function serveMacSound({ channels, windows, quitStops, captures }: Shell): void {
  channels.answer(SHELL_CALL.GET_MAC_VIRTUAL_MIC_STATUS, buildMacVirtualMicStatus, {
    failure: '获取 macOS 虚拟麦克风状态失败:',
  })
  channels.answer(
    SHELL_CALL.REQUEST_MAC_MICROPHONE_ACCESS,
    async () => {
      // Electron has it on macOS only, whatever system the shell is told to be on.
      if (isMac) await systemPreferences.askForMediaAccess?.('microphone')
      // Reads the status after the permission question is settled, so the answer reflects the
      // user's choice and has the same shape as the plain status call.
      return buildMacVirtualMicStatus()
    },
    { failure: '请求 macOS 麦克风权限失败:' },
  )
  // The arguments come from the page untyped, so both flags are forced to booleans: a missing
  // keepLocalPlayback counts as false.
  channels.answer(
    SHELL_CALL.SET_MAC_VIRTUAL_MIC_ENABLED,
    (_event, enabled, keepLocalPlayback) =>
      setMacTranslationMicEnabled(Boolean(enabled), windows.main, Boolean(keepLocalPlayback)),
    { failure: '切换 macOS 虚拟麦克风失败:' },
  )
  channels.answer(SHELL_CALL.OPEN_MAC_AUDIO_MIDI_SETUP, openAudioMidiSetup, {
    failure: '打开 Audio MIDI Setup 失败:',
  })

  channels.answer(
    SHELL_CALL.START_MAC_SYSTEM_AUDIO_EXCLUDING_SELF,
    () => startMacSystemAudioExcludingSelf(windows.main),
    { failure: '启动 macOS 排除本应用的系统音频捕获失败:' },
  )
  // The page gets true once the stop has finished, whatever the stop itself resolves with.
  channels.answer(
    SHELL_CALL.STOP_MAC_SYSTEM_AUDIO_EXCLUDING_SELF,
    () => stopMacSystemAudioExcludingSelf().then(() => true),
    { failure: '停止 macOS 排除本应用的系统音频捕获失败:' },
  )

  channels.answer(SHELL_CALL.START_MAC_VOICE_MIC_CAPTURE, () => macVoiceMic.start(windows.main), {
    failure: '启动 macOS 原生语音麦克风失败:',
  })
  channels.answer(SHELL_CALL.STOP_MAC_VOICE_MIC_CAPTURE, () => macVoiceMic.stop().then(() => true), {
    failure: '停止 macOS 原生语音麦克风失败:',
  })

  // Placed after the channels, so that a page on another system still finds them answered; only
  // the cleanup lists below are skipped there.
  if (!isMac) return
  captures.push(macVoiceMic)
  // The stop functions are handed over without their objects, so they must not rely on "this".
  // Each entry carries its own warning, which tells a failed stop from the others.
  quitStops.push(
    { warning: '[macVirtualMic] 应用退出时停止 relay 失败:', stop: stopMacTranslationMic },
    {
      warning: '[macSystemAudio] 应用退出时停止排除本应用的系统音频捕获失败:',
      stop: stopMacSystemAudioExcludingSelf,
    },
    { warning: '[macVoiceMic] 应用退出时停止 helper 失败:', stop: macVoiceMic.stop },
  )
}

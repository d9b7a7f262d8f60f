/*
 * Names the Windows channels for system audio and for its stop, typed by the DesktopBridge members
 * that listen.
 */
import type { DesktopBridge } from './desktopApi'
import type { Channel } from './shellCalls'

export const WINDOWS_SYSTEM_AUDIO_PCM_CHANNEL = 'WINDOWS_SYSTEM_AUDIO_PCM' as Channel<
  DesktopBridge['onWindowsSystemAudioPcm']
>
export const WINDOWS_SYSTEM_AUDIO_STOPPED_CHANNEL = 'WINDOWS_SYSTEM_AUDIO_STOPPED' as Channel<
  DesktopBridge['onWindowsSystemAudioStopped']
>

/*
 * Channels for the harness's settings and its audio file, typed by the bridge methods that they
 * serve.
 */
import type { DesktopBridge } from './desktopApi'
import type { Channel } from './shellCalls'

export const GET_DESKTOP_HARNESS_CONFIG = 'GET_DESKTOP_HARNESS_CONFIG' as Channel<
  DesktopBridge['getDesktopHarnessConfig']
>
export const GET_DESKTOP_HARNESS_AUDIO_FILE = 'GET_DESKTOP_HARNESS_AUDIO_FILE' as Channel<
  DesktopBridge['getDesktopHarnessAudioFile']
>

/*
 * Channels for the Mac voice microphone's sound and its end, typed by the bridge's subscribing
 * methods.
 */
import type { DesktopBridge } from './desktopApi'
import type { Channel } from './shellCalls'

export const MAC_VOICE_MIC_PCM_CHANNEL = 'MAC_VOICE_MIC_PCM' as Channel<DesktopBridge['onMacVoiceMicPcm']>
export const MAC_VOICE_MIC_STOPPED_CHANNEL = 'MAC_VOICE_MIC_STOPPED' as Channel<
  DesktopBridge['onMacVoiceMicStopped']
>

import type { MacVoiceMicStartResult } from '@shared/desktop/nativeSound'
import { MAC_VOICE_MIC_PCM_CHANNEL, MAC_VOICE_MIC_STOPPED_CHANNEL } from '@shared/macVoiceMicShared'
import { isMac } from '@shared/systemName'
import { createNativeCapture } from '../capture'
import { resolveMacHelper, VOICE_MIC_HELPER } from './helperPrograms'

/** The microphone behind the voice processing of macOS. */
export const macVoiceMic = createNativeCapture({
  name: 'macOS voice microphone helper',
  tag: '[macVoiceMic]',
  findProgram() {
    if (!isMac) throw new Error('macOS voice microphone capture is only available on macOS')
    return resolveMacHelper(VOICE_MIC_HELPER)
  },
  args: ['start', '--buffer-size', '1024'],
  env: { ...process.env, ROVUZE_TRACE_PCM: '0' },
  pcmChannel: MAC_VOICE_MIC_PCM_CHANNEL,
  stoppedChannel: MAC_VOICE_MIC_STOPPED_CHANNEL,
  secondStart: 'joins',
  readStart(ready): MacVoiceMicStartResult {
    const { sampleRate, channels, voiceProcessingEnabled } = ready as unknown as MacVoiceMicStartResult
    return { started: true, sampleRate, channels, voiceProcessingEnabled }
  },
  // A broken line may hold what someone said.
  describeUnreadable: (line) => [`Unreadable line of ${line.length} characters`],
})

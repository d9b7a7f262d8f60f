import type { MobileAudioCallOutput } from '../../types'
import type { MobileAudioPlugin } from './plugin'

export interface CallOutputOptions {
  plugin: MobileAudioPlugin
  /** The capture that the call speaks into. */
  captureId: string
  isLive(): boolean
  nextStream(): number
}

/** Plays the other side of a call for as long as the capture of this side runs. Null in older shells. */
export function createCallOutput(options: CallOutputOptions): MobileAudioCallOutput | null {
  const { plugin, captureId, isLive, nextStream } = options
  if (!plugin.appendCallAudio || !plugin.controlCallAudio) return null
  let stream = nextStream()

  return {
    async append(chunk, volume) {
      if (!isLive()) return { played: false }
      return (await plugin.appendCallAudio?.({ ...chunk, captureId, stream, volume })) ?? { played: false }
    },
    async setVolume(volume) {
      if (isLive()) await plugin.controlCallAudio?.({ captureId, stream, volume })
    },
    async stop() {
      const ended = stream
      stream = nextStream()
      if (isLive()) await plugin.controlCallAudio?.({ captureId, stream: ended, stop: true })
    },
  }
}

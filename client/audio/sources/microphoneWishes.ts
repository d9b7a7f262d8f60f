import { createLatest, type IsCurrent, type Latest } from '@shared/util/latest'
import type { CaptureState } from '../state'

export interface MicrophoneWish {
  readonly isCurrent: IsCurrent
  /** What came of it instead. A newer wish stays as it is. */
  replace(enabled: boolean, deviceId: string | null): void
}

/**
 * What is wanted of the microphone. People, pages and devices that come and go all have a say, while earlier
 * wishes are still being carried out: the newest one wins.
 */
export interface MicrophoneWishes extends Pick<Latest, 'hold'> {
  wish(enabled: boolean, deviceId: string | null): MicrophoneWish
}

export function createMicrophoneWishes(state: CaptureState): MicrophoneWishes {
  const latest = createLatest()

  function set(enabled: boolean, deviceId: string | null): void {
    state.microphoneEnabled = enabled
    state.currentMicrophoneId = deviceId
  }

  return {
    hold: latest.hold,
    wish(enabled, deviceId) {
      const isCurrent = latest.begin()
      set(enabled, deviceId)
      return {
        isCurrent,
        replace(...instead) {
          if (isCurrent()) set(...instead)
        },
      }
    },
  }
}

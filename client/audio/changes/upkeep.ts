/*
 * Creates the watchers that react to broken streams, changed devices and hidden pages, all over
 * one shared state. The order matters: the track watch takes the recovery, and the page watch
 * takes the idle microphone. Page and device listeners are attached only by the install call,
 * while the track watch is set up at once.
 */
import { isIosApp } from '@/core/platform'
import type { Devices } from '../devices/devices'
import type { Foundation } from '../foundation'
import type { Sound } from '../graph/sound'
import { createStreamRecovery } from '../health/recovery'
import { watchCaptureTracks } from '../health/trackWatch'
import type { AudioOperationRecord } from '../phone/types'
import type { Sources } from '../sources/sources'
import type { CaptureState } from '../state'
import { createDeviceChangeHandler } from './changeHandler'
import { createDeviceChangeWatch } from './changeWatch'
import { createIdleMicrophone } from './idleMicrophone'
import { createPageVisibility } from './pageVisibility'

/** Keeps the sources right while streams break and devices and pages come and go. */
export function createUpkeep(state: CaptureState, parts: Foundation & Sound & Devices & Sources) {
  // It sits one level down in the parts, so spreading them would not hand it on.
  const { toggleMicrophone } = parts.toggles
  const recovery = createStreamRecovery(state, {
    ...parts,
    // Recovery gives just its parent operation, which is the second parameter.
    forceReinitializeAudioStream: (parent) => parts.forceReinitializeAudioStream(undefined, parent),
  })
  watchCaptureTracks(state, { ...parts, recovery })

  const idle = createIdleMicrophone(state, { ...parts, toggleMicrophone })
  const watchPageVisibility = createPageVisibility(state, { ...parts, idle })
  const startDeviceChangeWatch = createDeviceChangeWatch(state, {
    ...parts,
    handleAudioDeviceChange: createDeviceChangeHandler(state, parts),
  })

  return {
    idle,
    async recoverInterruptedMobileCapture(record?: AudioOperationRecord): Promise<void> {
      // On iOS without system audio, a microphone closed for the background comes back first,
      // before the native capture is recovered.
      if (isIosApp() && !state.systemEnabled) await idle.restoreMicrophoneForForeground()
      await parts.nativeCapture.recoverInterruptedMobileCapture(record)
    },
    /** Page and device listeners. They outlive every clean-up, so once is enough. */
    async installListeners(): Promise<void> {
      watchPageVisibility()
      await startDeviceChangeWatch()
    },
  }
}

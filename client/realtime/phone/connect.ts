/**
 * Everything of the live task that only a phone needs. Load it inside phone shells alone, once their
 * capabilities are known and before the first store of sound or task is made.
 */
import { IosAppAudioBroadcastCancelledError, phoneAudioPort } from '@/audio'
import { connectNativeAudio } from '@/audio/phone/native'
import { isAndroidApp, isApp, isIosApp } from '@/core/platform'
import { connectPort } from '@/core/port'
import { phoneFailurePort } from '../socket/ports'
import { phoneTaskAudioPort } from '../task/phonePort'
import { watchBroadcastEnd } from './broadcastEnd'
import { createColdLaunch } from './coldLaunch'
import { createInternalAudio } from './internalAudio'
import { createSourceSwitch } from './sourceSwitch'
import { createWallClockSampler } from './wallClockSampler'

export function connectPhoneAudio(): void {
  if (!isApp()) return
  connectNativeAudio()
  connectPort(phoneFailurePort, {
    isBroadcastCancelled: (error) => error instanceof IosAppAudioBroadcastCancelledError,
    describeAndroidStartFailure(error) {
      const { android_start_failure } = phoneAudioPort.takeAndroidStartFailureSnapshot(error)
      return android_start_failure === undefined ? undefined : { android_start_failure }
    },
  })
  // Android stops the timers of an app that nobody sees.
  if (isAndroidApp()) connectPort(phoneTaskAudioPort, { createClockSampler: createWallClockSampler })
  if (!isIosApp()) return
  const internalAudio = createInternalAudio()
  connectPort(phoneTaskAudioPort, {
    ...internalAudio,
    reconcileColdLaunch: createColdLaunch(internalAudio),
    switchSource: createSourceSwitch(internalAudio),
  })
  watchBroadcastEnd(internalAudio)
}

/**
 * Everything of the live task that only a phone needs. Load it inside phone shells alone, once their
 * capabilities are known and before the first store of sound or task is made.
 */
import { connectNativeAudio } from '@/audio/phone/native'
import { isAndroidApp, isApp, isIosApp } from '@/core/platform'
import { connectPort } from '@/core/port'
import { phoneTaskAudioPort } from '../task/phonePort'
import { watchBroadcastEnd } from './broadcastEnd'
import { createColdLaunch } from './coldLaunch'
import { createInternalAudio } from './internalAudio'
import { createSourceSwitch } from './sourceSwitch'
import { createWallClockSampler } from './wallClockSampler'

export function connectPhoneAudio(): void {
  if (!isApp()) return
  connectNativeAudio()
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

import { RECORDING_PLUGIN } from '@shared/phoneRecordings'
import { deferSetup } from '@/core/deferredSetup'
import { desktopApi, phonePlugin } from '@/core/platform'

/** Only a shell can keep recordings; what it can do with them is learnt later, and followed. */
export function installRecordings(): void {
  if (!desktopApi()?.recordingStorage && !phonePlugin(RECORDING_PLUGIN)) return
  deferSetup('recordings', () => import('./connect').then(({ connectRecordings }) => connectRecordings()))
}

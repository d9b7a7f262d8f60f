/** The page's recorder of audio operations: one a platform, and only where the shell supports it. */
import { trackArmsCustomEvent } from '@/core/diagnostics'
import {
  getWebBuildVersion,
  isAndroidApp,
  isNativeFeatureSupported,
  NATIVE_FEATURE,
  versionPort,
} from '@/core/platform'
import type { AudioOperationRecorder } from '../../types'
import type { Fields } from '../fields'
import { createAudioOperationRecorder } from './recorder'
import { sanitizeAndroidAudioSnapshot, sanitizeIosAudioSnapshot } from './snapshotFilters'

/**
 * Binds the event name, so both platforms share one way of sending. The build numbers are read for
 * each report and spread last, which lets them win over report fields of the same name.
 */
const sendAs =
  (name: string) =>
  (report: Fields): void => {
    const builds = { native_build: versionPort.running().appVersionCode, web_build: getWebBuildVersion() }
    const isTaken = trackArmsCustomEvent(
      name,
      { ...report, ...builds },
      { type: 'audio_diagnostic', group: 'audio' },
    )
    // The throw tells the recorder that nothing went out: it then counts the report as suppressed
    // and, after a failure, goes on waiting for a success it can report.
    if (!isTaken) throw new Error('monitoring is not ready')
  }

let recorder: AudioOperationRecorder | null = null

function createPageRecorder(): AudioOperationRecorder | null {
  if (isAndroidApp()) {
    if (!isNativeFeatureSupported(NATIVE_FEATURE.MOBILE_NATIVE_AUDIO)) return null
    return createAudioOperationRecorder({
      send: sendAs('android_audio_operation_v2'),
      filterSnapshot: sanitizeAndroidAudioSnapshot,
      retainsRecovery: true,
    })
  }
  if (!isNativeFeatureSupported(NATIVE_FEATURE.IOS_AUDIO_OPERATION_DIAGNOSTICS)) return null
  return createAudioOperationRecorder({
    send: sendAs('ios_audio_operation_v2'),
    filterSnapshot: sanitizeIosAudioSnapshot,
  })
}

/**
 * Created on first use and then shared by the page. A null result isn't remembered, so an
 * unsupported shell is asked again on the next call.
 */
export const getAudioOperationRecorder = (): AudioOperationRecorder | null =>
  (recorder ??= createPageRecorder())

/**
 * Clears an existing recorder but never creates one just to reset it.
 */
export const resetAudioOperationRecorders = (): void => recorder?.resetObservation()

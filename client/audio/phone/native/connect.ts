/** Puts the native audio behind its port, in phone shells. */
import { isApp } from '@/core/platform'
import { connectPort } from '@/core/port'
import { phoneAudioPort } from '../port'
import {
  abortIosBroadcastStart,
  cancelIosBroadcastStart,
  finishIosBroadcast,
  presentIosBroadcastPicker,
  startIosBroadcast,
  stopIosBroadcast,
} from './broadcast/control'
import { isIosAppAudioCaptureSupported } from './broadcast/plugin'
import { onIosAppAudioLevel } from './broadcast/relay'
import { createNativeCapture } from './capture/nativeCapture'
import { getAudioOperationRecorder, resetAudioOperationRecorders } from './operations/pageRecorders'
import { createMobileTtsPlayback } from './playback/ttsPlayback'
import {
  getNativeInputRouteSources,
  openMicrophoneWithInputRoute,
  reusePhoneInputRoute,
} from './routes/inputRoutes'
import { getMobileAudioSession } from './session/mobileSession'
import {
  reportAndroidAudioInputDiagnostic,
  reportAndroidAudioOperation,
  reportAndroidBluetoothAudioState,
} from './snapshots/androidInput'
import { reportIosAudioSnapshot } from './snapshots/iosSnapshot'
import { createAndroidStartFailureRecorder, takeAndroidStartFailureSnapshot } from './snapshots/startFailures'

/**
 * Returns before touching the port when the page doesn't run in a phone shell, so a call from a
 * plain browser page changes nothing. In a shell it only hands functions over: no session,
 * capture, playback or recorder is created here. For example, the recorder comes into being with
 * the first getAudioOperationRecorder call made through the port.
 */
export function connectNativeAudio(): void {
  if (!isApp()) return
  // The shorthand properties take their names from the imports, so renaming one of these functions
  // in its own file also renames what the port is given. A new native function reaches callers
  // behind the port only once it is listed here.
  connectPort(phoneAudioPort, {
    getMobileAudioSession,
    createMobileTtsPlayback,
    createNativeCapture,
    getNativeInputRouteSources,
    openMicrophoneWithInputRoute,
    reusePhoneInputRoute,
    getAudioOperationRecorder,
    resetAudioOperationRecorders,
    isIosAppAudioCaptureSupported,
    startIosBroadcast,
    cancelIosBroadcastStart,
    abortIosBroadcastStart,
    presentIosBroadcastPicker,
    finishIosBroadcast,
    stopIosBroadcast,
    onIosAppAudioLevel,
    reportIosAudioSnapshot,
    reportAndroidAudioInputDiagnostic,
    reportAndroidAudioOperation,
    reportAndroidBluetoothAudioState,
    createAndroidStartFailureRecorder,
    takeAndroidStartFailureSnapshot,
  })
}

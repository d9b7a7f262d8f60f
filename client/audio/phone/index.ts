/** Audio of the phone shells, as the rest of the client reaches it. */
import { phoneAudio, type PhoneAudio } from './port'

export type * from './types'
export {
  IosAppAudioBroadcastCancelledError,
  iosBroadcastActive,
  iosBroadcastDeferredHandoff,
  iosBroadcastStartPending,
} from './broadcastState'
export { isAndroidInputRouteId, mobileAudioSelectionToDeviceId, parseMobileAudioDeviceId } from './deviceIds'
export { beginAudioOperation, finishAudioOperation, runObservedAudioOperation } from './observedOperation'

/** Null outside phones with native audio: a sign to use the page's own audio layer. */
export const getMobileAudioSession: PhoneAudio['getMobileAudioSession'] = () =>
  phoneAudio.getMobileAudioSession()
export const createMobileTtsPlayback: PhoneAudio['createMobileTtsPlayback'] = (options) =>
  phoneAudio.createMobileTtsPlayback(options)

export const getNativeInputRouteSources: PhoneAudio['getNativeInputRouteSources'] = (phoneLabel) =>
  phoneAudio.getNativeInputRouteSources(phoneLabel)
export const openMicrophoneWithInputRoute: PhoneAudio['openMicrophoneWithInputRoute'] = (constraints) =>
  phoneAudio.openMicrophoneWithInputRoute(constraints)
export const reusePhoneInputRoute: PhoneAudio['reusePhoneInputRoute'] = (stream, currentId, wantedId) =>
  phoneAudio.reusePhoneInputRoute(stream, currentId, wantedId)

export const resetAudioOperationRecorders = (): void => phoneAudio.resetAudioOperationRecorders()

export const isIosAppAudioCaptureSupported = (): boolean => phoneAudio.isIosAppAudioCaptureSupported()
export const startIosBroadcast = (): Promise<void> => phoneAudio.startIosBroadcast()
export const cancelIosBroadcastStart = (): boolean => phoneAudio.cancelIosBroadcastStart()
export const abortIosBroadcastStart = (): Promise<void> => phoneAudio.abortIosBroadcastStart()
export const presentIosBroadcastPicker = (): Promise<boolean> => phoneAudio.presentIosBroadcastPicker()
export const finishIosBroadcast: PhoneAudio['finishIosBroadcast'] = (message, options) =>
  phoneAudio.finishIosBroadcast(message, options)
export const stopIosBroadcast = (): Promise<void> => phoneAudio.stopIosBroadcast()
export const onIosAppAudioLevel: PhoneAudio['onIosAppAudioLevel'] = (listener) =>
  phoneAudio.onIosAppAudioLevel(listener)

export const reportIosAudioSnapshot: PhoneAudio['reportIosAudioSnapshot'] = (phase, options) =>
  phoneAudio.reportIosAudioSnapshot(phase, options)
export const reportAndroidAudioInputDiagnostic: PhoneAudio['reportAndroidAudioInputDiagnostic'] = (
  kind,
  inputs,
  track,
  requestedId,
) => phoneAudio.reportAndroidAudioInputDiagnostic(kind, inputs, track, requestedId)
export const reportAndroidAudioOperation: PhoneAudio['reportAndroidAudioOperation'] = (operation, options) =>
  phoneAudio.reportAndroidAudioOperation(operation, options)
export const reportAndroidBluetoothAudioState: PhoneAudio['reportAndroidBluetoothAudioState'] = (event) =>
  phoneAudio.reportAndroidBluetoothAudioState(event)
export const createAndroidStartFailureRecorder: PhoneAudio['createAndroidStartFailureRecorder'] = () =>
  phoneAudio.createAndroidStartFailureRecorder()
export const takeAndroidStartFailureSnapshot: PhoneAudio['takeAndroidStartFailureSnapshot'] = (error) =>
  phoneAudio.takeAndroidStartFailureSnapshot(error)

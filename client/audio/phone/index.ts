/** Audio of the phone shells, as the rest of the client reaches it. */
export type * from './types'
export {
  IosAppAudioBroadcastCancelledError,
  iosBroadcastActive,
  iosBroadcastDeferredHandoff,
  iosBroadcastStartPending,
} from './broadcastState'
export { isAndroidInputRouteId, mobileAudioSelectionToDeviceId, parseMobileAudioDeviceId } from './deviceIds'
export { beginAudioOperation, finishAudioOperation, runObservedAudioOperation } from './observedOperation'
export { phoneAudioPort } from './port'

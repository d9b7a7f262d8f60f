/** The native audio of phone shells. Loaded there only; everybody asks through the folder above. */
export { connectNativeAudio } from './connect'
export { followStatus } from './broadcast/following'
export {
  broadcastFailure,
  iosAppAudio,
  type IosAppAudioPlugin,
  isRunning,
  readBroadcastStatus,
} from './broadcast/plugin'
export { ensureIosAppAudioListeners, type IosRealtimeMessage, onIosRealtimeEvent } from './broadcast/relay'
export { sleepUnlessAborted, untilAborted } from './waiting'

/** How a task is launched: its mode, and the model and socket that the service resolves. */
export {
  clearSpeechShareOwnerEndpoints,
  getSpeechShareOwnerApiBase,
  getSpeechShareOwnerWsBase,
  INVALID_OWNER_ENDPOINT,
  isAllowedSpeechShareOwnerApi,
  isAllowlistedOwnerEndpoint,
  ownerRequestConfig,
  setSpeechShareOwnerEndpoints,
} from './ownerEndpoints'
export { resolveRealtimeLaunch } from './askService'

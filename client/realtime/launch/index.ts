/** How a task is launched: its mode, and the model and socket that the service resolves. */
export {
  type AppliedLaunch,
  createRealtimeLaunchResolver,
  type LaunchStage,
  type RealtimeLaunchResolverOptions,
} from './launchResolver'
export { buildModeStartFields, type ModeFieldsState } from './modeFields'
export {
  clearSpeechShareOwnerEndpoints,
  getSpeechShareOwnerApiBase,
  getSpeechShareOwnerWsBase,
  INVALID_OWNER_ENDPOINT,
  isAllowedSpeechShareOwnerApi,
  isAllowlistedOwnerEndpoint,
  type OwnerEndpoints,
  ownerRequestConfig,
  setSpeechShareOwnerEndpoints,
} from './ownerEndpoints'
export {
  type RealtimeLaunchResolution,
  type RealtimeResolveAnswer,
  type RealtimeResolveRequest,
  resolveRealtimeLaunch,
  resolveSpeechShareOwnerLaunch,
} from './askService'

/** What people set on this device. It stays here when they sign in and out. */
export {
  buildModelPreferenceKey,
  pickPreferredModel,
  REALTIME_MODES,
  type RealtimeMode,
} from './modelPreferences'
export { catalogPort } from './ports'
export type * from './types'
export { pickSharedSettings, useUserConfigStore } from './userConfigStore'

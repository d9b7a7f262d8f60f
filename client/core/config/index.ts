/** What the user has set on this device, and how stores keep what they hold. */
export {
  buildModelPreferenceKey,
  pickPreferredModel,
  REALTIME_MODES,
  type RealtimeMode,
} from './modelPreferences'
export { createPersistence } from './persistence'
export { catalogPort } from './ports'
export { useUserConfigStore } from './store'
export type * from './types'

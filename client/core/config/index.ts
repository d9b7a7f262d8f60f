/** What the user has set on this device, and how stores keep what they hold. */
export {
  buildModelPreferenceKey,
  migrateModelPreferences,
  type ModelPreferences,
  pickPreferredModel,
  REALTIME_MODES,
  type RealtimeMode,
} from './modelPreferences'
export { createPersistence, type PersistOptions } from './persistence'
export { type CatalogPort, catalogPort } from './ports'
export { useUserConfigStore } from './store'
export type * from './types'

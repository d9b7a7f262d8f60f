/** Pages that are opened from the settings panel: the way there and back, and the phone's native bar. */
export { cloneForRouteMotion } from './cloneForRouteMotion'
export {
  cancelSettingsRouteOpen,
  isFromSettings,
  openSettingsRoute,
  preloadSettingsRoute,
  settingsRouteLocation,
  settingsRouteOpening,
} from './navigation'
export { type RecordsReturnState, saveRecordsReturnState, takeRecordsReturnState } from './returnState'
export {
  beginForwardRouteTransition,
  cancelRouteTransitions,
  finishRouteTransition,
  hasPendingRouteTransition,
} from './transitions'
export { useDuoSettingsActions } from './useDuoSettingsActions'
export { useEdgeSwipeBack } from './useEdgeSwipeBack'
export { useSettingsRouteReturn } from './useSettingsRouteReturn'

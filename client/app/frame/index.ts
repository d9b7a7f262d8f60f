/** What stands around every page: the desktop window's title bar and the phone's control rail. */
export { default as DuoSidebar } from './duo/DuoSidebar.vue'
export { default as SetupDestinationHintHost } from './SetupDestinationHintHost.vue'
export { default as TitleBarOverlay } from './titleBar/TitleBarOverlay.vue'

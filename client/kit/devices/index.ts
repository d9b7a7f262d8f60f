/** The account's signed-in devices: their list, their names and glyphs, and the question before an action. */
export { default as DeviceIcon } from './DeviceIcon.vue'
export { default as DeviceSessionDialog } from './DeviceSessionDialog.vue'
export { default as DeviceSessionList } from './DeviceSessionList.vue'
export { kindOf, lastActivityOf, locationOf, nameOf } from './deviceTexts'

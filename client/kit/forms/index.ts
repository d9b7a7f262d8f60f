/** Small controls of settings, administration and dialogs. */
export { default as BasePagination } from './BasePagination.vue'
export { default as ResizeHandle } from './ResizeHandle.vue'
export { default as SegmentedChoice } from './SegmentedChoice.vue'
export { default as SettingsSwitch } from './SettingsSwitch.vue'
export { default as TermsLinks } from './TermsLinks.vue'

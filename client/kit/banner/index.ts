/** A lasting warning above the content that it is about. */
export { default as WarningBanner } from './WarningBanner.vue'

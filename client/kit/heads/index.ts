/** The heads of live screens and of the pages beside them. */
export { default as AppHeaderSimple } from './AppHeaderSimple.vue'
export { formatMultiplier } from './formatMultiplier'
export { default as SpeechShareActionButton } from './SpeechShareActionButton.vue'
export { default as SpeechShareModeLogo } from './SpeechShareModeLogo.vue'
export { default as TimelineSlider } from './TimelineSlider.vue'

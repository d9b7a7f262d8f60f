/** The switch and the knobs of speech playback. */

export { default as SlidingToggleSwitch } from './SlidingToggleSwitch.vue'
export { default as VolumePanel } from './VolumePanel.vue'

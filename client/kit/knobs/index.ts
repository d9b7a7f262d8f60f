/** The switch and the knobs of speech playback. */
export { default as Knob } from './Knob.vue'
export { default as SlidingToggleSwitch } from './SlidingToggleSwitch.vue'
export { default as VolumeKnob } from './VolumeKnob.vue'
export { default as VolumePanel } from './VolumePanel.vue'

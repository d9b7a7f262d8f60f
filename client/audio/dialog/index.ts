/** The choice of what is listened to, and of where translations are heard. */
export { default as AudioSourceDialog } from './AudioSourceDialog.vue'
export type { SetupMicrophones } from './types'
export { default as VolumeBar } from './VolumeBar.vue'

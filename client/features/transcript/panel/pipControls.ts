/** What a panel loads on phones that have picture-in-picture, and nowhere else. */
export { PipSettingsDialog } from '@/features/floating'
export { default as PanelPipRow } from './PanelPipRow.vue'

export { default as DataDialog } from './DataDialog.vue'

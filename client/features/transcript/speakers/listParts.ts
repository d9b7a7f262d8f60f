/** Fetched as one, so that the dialog stands ready before a row can ask for it. */
export { default as SpeakerRenameDialog } from './SpeakerRenameDialog.vue'
export { default as SpeakerRow } from './SpeakerRow.vue'

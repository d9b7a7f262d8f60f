/** Tells of changes that were kept, or that meet newer ones: see `@/core/drafts`. */
export { default as DraftNote } from './DraftNote.vue'

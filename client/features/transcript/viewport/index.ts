/** The list that shows a transcript of any length, and keeps the place of whoever reads it. */

export { default as TranscriptViewport } from './TranscriptViewport.vue'

/** The list that shows a transcript of any length, and keeps the place of whoever reads it. */
export { ANCHOR_ATTRIBUTE } from './readingAnchor'
export type { ScrollAnomalyReport } from './scrollAnomaly'
export { TranscriptParagraphBlock } from './TranscriptParagraphBlock'
export { default as TranscriptViewport } from './TranscriptViewport.vue'
export type { HistoricalReveal, TranscriptViewportProps } from './useTranscriptViewport'

/** The live transcript: its panels, the list they stand on, and the subtitles made from it. */
export * from './paragraphs'
export * from './text'
export {
  type HistoricalReveal,
  type ScrollAnomalyReport,
  TranscriptParagraphBlock,
  TranscriptViewport,
  type TranscriptViewportProps,
} from './viewport'

/** The live transcript: its panels, the list they stand on, and the subtitles made from it. */
export type { PanelsProps, ViewerPlaybackController, ViewerProps } from './panel/panelProps'
export { default as TranslatePanelsContainer } from './panel/TranslatePanelsContainer.vue'
export * from './paragraphs'
export { default as ChooseLangPop } from './pickers/ChooseLangPop.vue'
export type { OfferedModel } from './pickers/modelOptions'
export { default as ModelSelector } from './pickers/ModelSelector.vue'
export * from './speakers'
export * from './text'
export {
  type HistoricalReveal,
  type ScrollAnomalyReport,
  TranscriptParagraphBlock,
  TranscriptViewport,
  type TranscriptViewportProps,
} from './viewport'

/** The live transcript: its panels, the list they stand on, and the subtitles made from it. */
export type { Announcement } from './announcer/announcements'
export { default as SentenceAnnouncer } from './announcer/SentenceAnnouncer.vue'
export { default as SpeechShareJoinLoading } from './joining/SpeechShareJoinLoading.vue'
export { DESKTOP_FONT_SIZES, MOBILE_FONT_SIZES, SHOWN_SMALLER_BY_PX } from './panel/fontSizes'
export { default as FollowedText } from './panel/FollowedText.vue'
export { default as PanelButton } from './panel/PanelButton.vue'
export { default as PanelMenu } from './panel/PanelMenu.vue'
export type { PanelsProps, ViewerPlaybackController, ViewerProps } from './panel/panelProps'
export { default as TextModeOption } from './panel/TextModeOption.vue'
export { provideTranscriptSource, type TranscriptSource } from './panel/transcriptSource'
export { default as TranslatePanelsContainer } from './panel/TranslatePanelsContainer.vue'
export { useFollowing } from './panel/useFollowing'
export * from './paragraphs'
export { default as ChooseLangPop } from './pickers/ChooseLangPop.vue'
export { default as LanguageList } from './pickers/LanguageList.vue'
export { describeAutoDetection, getLanguageName, resolveModelDisplayName } from './pickers/languageNames'
export { default as LanguageRow } from './pickers/LanguageRow.vue'
export { createListKeys } from './pickers/listKeys'
export type { OfferedModel } from './pickers/modelOptions'
export { default as ModelSelector } from './pickers/ModelSelector.vue'
export { presentationSettingsPort } from './ports'
export * from './speakers'
export * from './text'
export {
  type HistoricalReveal,
  type ScrollAnomalyReport,
  TranscriptParagraphBlock,
  TranscriptViewport,
  type TranscriptViewportProps,
} from './viewport'

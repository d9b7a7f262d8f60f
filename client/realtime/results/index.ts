/** The live transcript: sentence records, their revision log, the handlers that fill them, and their paragraphs. */
export { alignTextToSentences, type SpokenRange } from './alignment'
export { mergePunctuationOnlyFinal } from './finalText'
export { findTargetForLang } from './modeLanguages'
export { getSentencesForTransType } from './pairViews'
export {
  DEFAULT_PARAGRAPH_SEGMENTATION_POLICY,
  normalizeParagraphSegmentationPolicy,
  type ParagraphSegmentationPolicy,
} from './paragraphPolicy'
export { buildTranscriptParagraphs, type ParagraphOptions, type TranscriptParagraph } from './paragraphs'
export { getTtsPanelIndexesForMode, isSentencePlaying, needsCoarsePlaybackHighlight } from './playback'
export type { MissedSpeech, SegmentationMode, SentenceRecord, SentenceSide } from './records'
export { parseResultSegment, type ResultSegment } from './resultMessages'
export { findSentenceByKey, getSentenceRevisionIndex, finishSentences, markSentenceChanged } from './revision'
export { buildPrefixedSentenceKeys } from './sentenceKeys'
export { appendToStream, type TextMap } from './streamingText'

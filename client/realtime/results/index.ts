/** The live transcript: sentence records, their revision log, the handlers that fill them, and their paragraphs. */
export { langMatches } from '@/realtime/catalogue'
export {
  type AlignableSentence,
  alignTextToSentences,
  type SpokenRange,
  type TokenizedText,
  tokenizeForAlignment,
} from './alignment'
export { mergePunctuationOnlyFinal } from './finalText'
export { languageBase, sentenceLanguage } from './languages'
export type { LateFinalLanguageRevision } from './lateFinalReport'
export { findTargetForLang } from './modeLanguages'
export { getSentencesForTransType } from './pairViews'
export {
  DEFAULT_PARAGRAPH_SEGMENTATION_POLICY,
  normalizeParagraphSegmentationPolicy,
  type ParagraphSegmentationPolicy,
} from './paragraphPolicy'
export {
  buildTranscriptParagraphs,
  type ParagraphOptions,
  type ParagraphScope,
  type TranscriptParagraph,
} from './paragraphs'
export {
  getTtsPanelIndexesForMode,
  isSentencePlaying,
  needsCoarsePlaybackHighlight,
  type PlayingSentenceQuestion,
} from './playback'
export type { SegmentationMode, SentenceRecord, SentenceRef, SentenceSide } from './records'
export { parseResultSegment, type ResultSegment } from './resultMessages'
export {
  findSentenceByKey,
  getSentenceRevisionIndex,
  finishSentences,
  markSentenceChanged,
  type SentenceChange,
  type SentenceRevisionIndex,
  sentenceSegmentationSignature,
} from './revision'
export {
  buildPrefixedSentenceKeys,
  buildSentenceKey,
  parseSentenceRef,
  sentenceKeysFromRefs,
} from './sentenceKeys'
export { appendToStream, type TextMap, type TextMapEntry, type TextStream } from './streamingText'
export {
  createTranscriptHandlers,
  type TranscriptHandlersOptions,
  type TranscriptSpeechPlayer,
} from './transcriptHandlers'
export { createTranscriptState, type TranscriptState } from './transcriptState'

/** How transcript text is written down on screen: script, readings, direction, copies. */
export { isChineseLang } from './chineseLanguages'
export { default as ChinesePanelDisplayMenu } from './ChinesePanelDisplayMenu.vue'
export { ChinesePinyinText } from './ChinesePinyinText'
export {
  type ChineseScript,
  type ChineseVariant,
  convertChineseScript,
  convertChineseVariant,
  convertSummaryChineseScript,
  convertTranscriptChineseScript,
  loadChineseScripts,
  resolveChineseScript,
  resolveTranscriptChineseScript,
  toSimplifiedChinese,
  toTraditionalChinese,
} from './chineseScript'
export { copyTextWithoutPinyin } from './copyText'
export { getTextDirection, isRtlLanguage, type TextDirection, toLanguageTag } from './direction'
export { splitFinalizedTextBySentence, type SentencePiece } from './finalizedText'
export { describeMissedSpeech } from './missedSpeech'
export {
  type PanelChineseScriptSource,
  providePanelChineseScript,
  providePanelChineseScriptOverride,
  usePanelChineseScript,
} from './panelChineseScript'
export { buildPinyinSegments, type PinyinSegment } from './pinyin'
export { withViewportUnitFallback } from './viewportUnits'

/** How transcript text is written down on screen: script, readings, direction, copies. */
export { isChineseLang } from './chineseLanguages'
export { default as ChinesePanelDisplayMenu } from './ChinesePanelDisplayMenu.vue'
export { ChinesePinyinText } from './ChinesePinyinText'
export {
  type ChineseScript,
  convertChineseScript,
  convertChineseVariant,
  convertSummaryChineseScript,
  convertTranscriptChineseScript,
  loadChineseScripts,
  resolveChineseScript,
  resolveTranscriptChineseScript,
} from './chineseScript'
export { copyTextWithoutPinyin } from './copyText'
export { getTextDirection, toLanguageTag } from './direction'
export { describeMissedSpeech } from './missedSpeech'
export {
  providePanelChineseScript,
  providePanelChineseScriptOverride,
  usePanelChineseScript,
} from './panelChineseScript'

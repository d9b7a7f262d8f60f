/**
 * The AI assistant: keywords and context that steer a task, what is learned while it runs, and the user's
 * memory. Not for the first script: the home screen imports it lazily.
 */
import { loadLater } from '@/kit/loadLater'

export { aiConfigApi, type AiConfigRecord, type KeywordEntry } from './api/aiConfigApi'
export type { PersonalizationView } from './api/personalizationApi'
export { default as AIAssistantButton } from './button/AIAssistantButton.vue'
export type { EnterpriseAiConfig } from './config/enterpriseKnowledge'
export { useAiConfigStore } from './config/store'
export {
  ENTERPRISE_KEYWORDS_MAX_LENGTH,
  formatKeywordEntry,
  keywordContainsComma,
  keywordTag,
  mergeKeywordEntries,
  parseKeywordList,
  parseStructuredKeyword,
  PERSONAL_KEYWORDS_MAX_LENGTH,
} from './keywords/keywords'
export { explainKeywordFaults, KEYWORD_SEPARATORS, nameFaulty, splitKeywords } from './keywords/keywordLists'
export { splitCsvRows } from './keywords/keywordsCsv'
export { default as KeywordAssistantFeedback } from './live/KeywordAssistantFeedback.vue'
export { usePersonalizationStore } from './personalization/store'

/** The editor of keywords and context: a dialog, or with `embedded` a section of a page. */
export const AIAssistantModal = loadLater(() => import('./editor/AIAssistantModal.vue'))
/** Types, edits or imports keywords for any list; the caller saves them. */
export const AddKeywordsDialog = loadLater(() => import('./keywords/AddKeywordsDialog.vue'))
export const PersonalizationCard = loadLater(() => import('./personalization/PersonalizationCard.vue'))

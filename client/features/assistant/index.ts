/**
 * The AI assistant: keywords and context that steer a task, what is learned while it runs, and the user's
 * memory. Not for the first script: the home screen imports it lazily.
 */
import { loadDialog, loadLater, loadSection } from '@/kit/loadLater'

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

const loadEditor = () => import('./editor/AIAssistantModal.vue')
/** The editor of keywords and context, as a dialog. */
export const AIAssistantModal = loadDialog(loadEditor)
/** The same as a section of a page, with `embedded`. */
export const AIAssistantSection = loadSection(loadEditor)
/** Types, edits or imports keywords for any list; the caller saves them. */
export const AddKeywordsDialog = loadDialog(() => import('./keywords/AddKeywordsDialog.vue'))
export const PersonalizationCard = loadLater(() => import('./personalization/PersonalizationCard.vue'))

/** What the AI assistant tells the service: the person's own knowledge, the organisation's, or both. */
import type { AiSettingsPort } from '../ports'
import type { AiContextData, KnowledgeBaseType } from '../types'

/**
 * True in just the cases where `buildAiContextData` returns something other than null for the same
 * settings. Shared knowledge needs both the organisation and its own switch.
 */
export const hasAiAssistant = (settings: AiSettingsPort, isInOrganisation: boolean): boolean =>
  settings.aiAssistantEnabled() || (isInOrganisation && settings.enterpriseEnabled())

export function buildAiContextData(
  settings: AiSettingsPort,
  isInOrganisation: boolean,
): AiContextData | null {
  const isPersonal = settings.aiAssistantEnabled()
  const isShared = isInOrganisation && settings.enterpriseEnabled()
  // Past this line at least one source is on, so `personal` holds unless the shared one is on too.
  if (!isPersonal && !isShared) return null
  // A source that is off adds nothing, whatever its text. Empty text is dropped as well, so no
  // stray separator is left: '' and 'Babbage' give 'Babbage', not ',Babbage'.
  const join = (own: string, shared: string, separator: string): string =>
    [isPersonal && own, isShared && shared].filter(Boolean).join(separator)
  let knowledgeBaseType: KnowledgeBaseType = 'personal'
  if (isShared) knowledgeBaseType = isPersonal ? 'merged' : 'enterprise'
  return {
    keywords: join(settings.aiKeywords(), settings.enterpriseKeywords(), ','),
    context: join(settings.context(), settings.enterpriseContext(), '\n'),
    knowledgeBaseType,
  }
}

/**
 * Texts for the AI assistant's knowledge base: keywords, context, status and the notices for when
 * these can't be edited. The three invalidFormat messages split up the ways a source=target pair
 * can fail: "a=b=c" has several equal signs, "=b" lacks its left side and "a=" its right. Keywords
 * without a translation have no message of their own here. The length message leaves its limit
 * open as {max}, so whoever shows it must fill that in. The settings text also stands in
 * entries.ts under aiAssistant, and a new wording has to go into both.
 */
export default {
  title: 'AI Assistant',
  activated: 'Enabled',
  inactive: 'Disabled',
  knowledgeBase: 'Knowledge base',
  personal: 'Personal',
  organization: 'Organization',
  keywords: 'Keywords',
  keywordsDescription: 'that may appear during translation.',
  keywordsPlaceholder: 'Telemedicine, Electronic Health Records, Precision Medicine',
  context: 'Context',
  contextDescription: 'What should Vavuze ZI know about you?',
  contextPlaceholder:
    "I'm a foreign trade sales representative based in California, specializing in medical equipment sales.",
  modelVersion: 'AI-marked models only',
  modelVersionWithEnterpriseNote:
    'AI-marked models only ｜ Contact the organization admin for modifications.',
  cannotModifyDuringTranslation: 'Cannot modify AI configuration during translation task',
  editInOrganizationAdmin: 'please edit this in organization admin',
  onlySupports11Model: 'AI-marked models only',
  settings: 'AI Assistant Settings',
  invalidFormatMultipleEquals:
    'Invalid translation pair format: cannot contain multiple equal signs, please use source=target format',
  invalidFormatMissingLeft:
    'Invalid translation pair format: left side of equal sign cannot be empty, please use source=target format',
  invalidFormatMissingRight:
    'Invalid translation pair format: right side of equal sign cannot be empty, please use source=target format',
  keywordsMaxLength: 'Keywords cannot exceed {max} characters',
  activationStatus: 'Status',
  examples: 'Examples',
  keywordsExample: 'Telemedicine, Precision Medicine',
  cannotModifyEnterpriseKnowledgeBase:
    "Only organization admins can change the organization's knowledge base",
}

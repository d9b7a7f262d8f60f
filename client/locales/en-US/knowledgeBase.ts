/**
 * Words the page where an organization keeps the keywords and context that guide recognition and
 * translation for all its members. The placeholders double as instructions: the keyword one shows
 * several terms separated by commas, the context one a whole sentence about the company.
 */
export default {
  guidanceDescription:
    "Shared with all members. They help the AI recognize and translate your organization's terms.",
  keywordsAndContext: 'Keywords and Context',
  keywords: 'Keywords',
  keywordsDescription: 'Names and terms that may appear during translation.',
  keywordsPlaceholder: 'Telemedicine, Electronic Health Records, Precision Medicine',
  context: 'Context',
  contextDescription: 'What should Vavuze ZI know about your organization?',
  contextPlaceholder:
    'We are a medical equipment company based in California that works with hospitals abroad.',
  saveSuccess: 'Saved successfully',
  title: 'Knowledge base',
  guidance: 'Guidance',
  examples: 'Examples',
  exampleKeyword: 'Keyword',
  exampleTranslation: 'Translation',
  loadFailed: 'Failed to load the knowledge base',
  saveFailed: 'Failed to save',
}

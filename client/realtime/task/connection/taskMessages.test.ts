/*
 * Checks which knowledge the AI context carries for each combination of personal and organisation
 * settings. A fake settings port feeds one table of cases, and every row compares the whole
 * result, so a changed separator, order or knowledge base type fails.
 */
import { describe, expect, it } from 'vitest'
import { buildAiContextData } from './taskMessages'

describe('what the assistant knows', () => {
  // The organisation's texts are filled in for every row, so the first one proves that its switch
  // counts for nothing outside an organisation.
  const settings = (personal: boolean, shared: boolean, own = 'Ada') => ({
    aiAssistantEnabled: () => personal,
    aiKeywords: () => own,
    context: () => 'mine',
    enterpriseEnabled: () => shared,
    enterpriseKeywords: () => 'Babbage',
    enterpriseContext: () => 'ours',
    whenLoaded: async () => {},
  })
  it.each([
    ['nothing', settings(false, true), false, null],
    [
      'mine',
      settings(true, true),
      false,
      { keywords: 'Ada', context: 'mine', knowledgeBaseType: 'personal' },
    ],
    [
      'ours',
      settings(false, true),
      true,
      { keywords: 'Babbage', context: 'ours', knowledgeBaseType: 'enterprise' },
    ],
    [
      'both',
      settings(true, true),
      true,
      { keywords: 'Ada,Babbage', context: 'mine\nours', knowledgeBaseType: 'merged' },
    ],
    [
      'both, one without keywords',
      settings(true, true, ''),
      true,
      { keywords: 'Babbage', context: 'mine\nours', knowledgeBaseType: 'merged' },
    ],
  ])('%s', (_name, port, isInOrganisation, data) => {
    expect(buildAiContextData(port, isInOrganisation)).toEqual(data)
  })
})

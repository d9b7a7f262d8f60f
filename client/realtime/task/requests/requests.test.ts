// @vitest-environment node
import { describe, expect, it } from 'vitest'
import { buildAiContextData } from './aiContext'
import { formatTextWithLineBreaks } from '../../results/lineBreaks'
import { buildSocketUrl, type SocketAddress } from './socketAddress'

describe('the address of the socket', () => {
  // The personal workspace, signed in. Each row below replaces only the fields that it is about.
  const address: SocketAddress = {
    completeUrl: '',
    base: 'ws://localhost:8080',
    endpoint: '/api/ws/asr',
    token: 'T',
    locale: 'en-US',
    accountId: null,
  }
  // The rows cover the choices in `buildSocketUrl`: an account ID is appended only when it isn't
  // null, a complete address replaces base and endpoint, and a missing token leaves `token=`
  // empty. The complete address already has `?room=1`, so the rest must follow with `&` and not
  // with a second question mark.
  it.each([
    ['in the personal workspace', {}, 'ws://localhost:8080/api/ws/asr?token=T&lang=en-US'],
    [
      'in an organisation',
      { accountId: 12 },
      'ws://localhost:8080/api/ws/asr?token=T&lang=en-US&enterpriseAccountId=12',
    ],
    [
      "at a presentation's owner",
      { completeUrl: 'wss://api.other/ws?room=1' },
      'wss://api.other/ws?room=1&token=T&lang=en-US',
    ],
    ['signed out', { token: null }, 'ws://localhost:8080/api/ws/asr?token=&lang=en-US'],
  ])('%s', (_name, part, url) => {
    // Compares the whole string, so the order of the query fields counts too.
    expect(buildSocketUrl({ ...address, ...part })).toBe(url)
  })
})

describe('what the assistant knows', () => {
  // Only the person's own keywords can be varied, which the last row needs to show that an empty
  // side leaves no comma. `whenLoaded` completes the port; the function under test doesn't call
  // it.
  const settings = (personal: boolean, shared: boolean, own = 'Ada') => ({
    aiAssistantEnabled: () => personal,
    aiKeywords: () => own,
    context: () => 'mine',
    enterpriseEnabled: () => shared,
    enterpriseKeywords: () => 'Babbage',
    enterpriseContext: () => 'ours',
    whenLoaded: async () => {},
  })
  // In the first row the shared knowledge is switched on, yet the result is null, because the
  // person is outside the organisation.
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

// Line breaks become tags while the markup in the text itself is escaped, quotes and ampersand
// included. Escaping has to come before the tags are put in, or they would be escaped as well.
it('gives a transcript line breaks, and no other markup', () => {
  expect(formatTextWithLineBreaks('a\nb\n<img src=x onerror="alert(1)"> & \'c\'')).toBe(
    'a<br>b<br>&lt;img src=x onerror=&quot;alert(1)&quot;&gt; &amp; &#39;c&#39;',
  )
})

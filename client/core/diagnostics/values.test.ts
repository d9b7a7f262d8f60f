// @vitest-environment node
import { expect, test } from 'vitest'
import { hashDiagnosticValue, reportableText, sanitizeDiagnosticProperties } from './values'

test('the hash is stable, wraps at 32 bits and is never negative', () => {
  expect(hashDiagnosticValue('')).toBeNull()
  expect(hashDiagnosticValue(undefined)).toBeNull()
  // 97 and 98 are the character codes of a and b: 97 * 31 + 98 is 3105, or '2e9' in base 36.
  expect(hashDiagnosticValue('ab')).toBe((97 * 31 + 98).toString(36))
  // 31 * 31 * … of this text is the smallest 32-bit number, whose absolute value needs one bit more.
  expect(hashDiagnosticValue('polygenelubricants')).toBe((2 ** 31).toString(36))
})

test('every value becomes one that the monitoring service can store', () => {
  // A list that holds itself makes JSON.stringify throw; its plain text form is empty, hence the
  // '' expected below.
  const endless: unknown[] = []
  endless.push(endless)
  expect(
    sanitizeDiagnosticProperties({
      none: undefined,
      text: 'x'.repeat(501),
      infinite: Infinity,
      flag: false,
      list: [1, 'a'],
      endless,
    }),
  ).toEqual({
    none: null,
    text: `${'x'.repeat(500)}...`,
    infinite: null,
    flag: false,
    list: '[1,"a"]',
    endless: '',
  })
})

// The last two rows must stay as they are: onboardingState merely ends in a listed name, and
// 'code=' without a question mark, ampersand or hash before it is no parameter. In the JSON row
// the mask has to stop at the quote.
test.each([
  ['/global/call/A1B2?callroom=c-A1B2', '/global/call/~?callroom=~'],
  ['https://a.example/cn/speech-share/XYZ#top', 'https://a.example/cn/speech-share/~#top'],
  ['/api/call_link/public/A1B2/join', '/api/call_link/public/~/join'],
  ['/api/speech_share/public/session/XYZ', '/api/speech_share/public/session/~'],
  ['wss://a.example/api/ws/asr?token=T&lang=en-US', 'wss://a.example/api/ws/asr?token=~&lang=en-US'],
  ['/#state=S&id_token=T', '/#state=~&id_token=~'],
  ['{"at":"/x?joinTicket=T","next":1}', '{"at":"/x?joinTicket=~","next":1}'],
  ['/global/home?onboardingState=done', '/global/home?onboardingState=done'],
  ['status code=500', 'status code=500'],
])('%s is reported as %s', (text, reported) => expect(reportableText(text)).toBe(reported))

test('a long text that nearly holds a token is reported in part, and at once', () => {
  const token = 'eyJh.eyJi.c'
  // Only the first 10,000 characters are checked and kept. The leading token of 11 characters
  // shrinks to one, which leaves 9,990; the second token lies beyond the cut. Each 'eyJ-' could
  // start a token, so the pattern would be slow on the full text.
  const report = reportableText(`${token} ${'eyJ-'.repeat(20_000)} ${token}`)
  expect([report.slice(0, 5), report.length, report.includes(token)]).toEqual(['~ eyJ', 9990, false])
})

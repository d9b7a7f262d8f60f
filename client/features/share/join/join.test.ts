/*
 * Checks where scanned text and room IDs lead. Scans are only parsed; room IDs run against a fake
 * service that gives a chosen answer and records its calls.
 */
import { expect, it } from 'vitest'
import { fakeService, ok, refused } from '@/core/http/testing/fakeService'
import { pageOfScannedText } from './destinations'
import { findRoom } from './findRoom'

const viewer = (shareCode: string) => ({ name: 'speechShareViewer', params: { region: 'global', shareCode } })

// %41BC decodes to ABC and passes. The escaped slashes decode too, and then fail the pattern,
// while %E0%A4%A can't be decoded and fails on its own percent signs. The 3000 x's exceed the 2048
// characters allowed, although the code before them is fine.
it.each([
  [' https://app.example.org/cn/speech-share/Ab_3-x?from=qr#top ', viewer('Ab_3-x')],
  ['zh-CN/Speech-Share/%41BC/more', viewer('ABC')],
  [
    'https://app.example.org/cn/call/abc123',
    { name: 'callLinkGuest', params: { region: 'cn', callCode: 'abc123' } },
  ],
  ['ABCDEFGH', null],
  ['https://example.org/my-speech-share/ABC', null],
  ['/speech-share/..%2F..%2Fuser', null],
  ['/speech-share/%E0%A4%A', null],
  [`/speech-share/${'A'.repeat(65)}`, null],
  [`/speech-share/ABC?${'x'.repeat(3000)}`, null],
  ['javascript:alert(1)', null],
])('leads a scan of text %# to its page, or nowhere', (text, page) => {
  expect(pageOfScannedText(text)).toEqual(page)
})

it.each(['ab', 'A'.repeat(65), 'a b c', 'https://app.example.org/global/speech-share/ABC'])(
  'refuses the room ID "%s" without asking',
  async (typed) => {
    // The empty list of calls is what proves that nothing was asked.
    const { calls } = fakeService()
    expect([await findRoom('speech', typed), calls]).toEqual(['speechShare.joinRoomInvalid', []])
  },
)

it.each([
  [ok({ status: 'suspended' }), viewer('ROOM')],
  [ok({ status: 'finalizing' }), 'speechShare.viewerUnavailableEndedTitle'],
  [ok(), 'speechShare.joinRoomNotFound'],
  [refused(2002), 'speechShare.joinRoomNotFound'],
  [{ status: 502 }, 'speechShare.viewerConnectionError'],
])('answers a room ID by what the service says: %j', async (answer, outcome) => {
  fakeService(answer)
  expect(await findRoom('speech', ' ROOM ')).toEqual(outcome)
})

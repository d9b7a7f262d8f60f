/*
 * Checks the finished English sentences rather than message keys, so a changed translation or a
 * different locale in force fails here too.
 */
import { expect, it } from 'vitest'
import { describeInviteGift, appendGrantedGiftText } from './gifts'

it('words what an invitation brought, or why it brought nothing', () => {
  const text = (gift: Parameters<typeof describeInviteGift>[0]) => describeInviteGift(gift)?.text
  expect(describeInviteGift(undefined)).toBeNull()
  expect(describeInviteGift({ giftStatus: 'NOT_PROVIDED' })).toBeNull()
  // 90 seconds are 1.5 minutes, which rounds up to 2.
  expect(describeInviteGift({ giftStatus: 'GRANTED', grantedSeconds: 90 })).toEqual({
    type: 'success',
    text: 'You received 2 free minutes',
  })
  // The used-up status outweighs the failure reason given beside it.
  expect(text({ giftStatus: 'QUOTA_EXHAUSTED', failureReason: 'EXISTING_USER' })).toMatch(/run out/)
  expect(text({ giftStatus: 'FAILED', failureReason: 'CODE_NOT_FOUND' })).toMatch(/not available/)
  // A reason that no entry lists falls back to the general sentence.
  expect(text({ giftStatus: 'FAILED', failureReason: 'something new' })).toMatch(/could not be granted/)
})

it('greets with the gift of a first sign-in only', () => {
  const gift = { giftStatus: 'GRANTED', grantedSeconds: 5400, validEndTime: '2026-04-01T12:00:00' }
  // 5400 seconds are an hour and a half, shown as a clock and not in rounded minutes.
  expect(appendGrantedGiftText('Hello', gift)).toBe(
    'Hello · You received 01:30:00 of free time, valid until 2026.04.01 12:00:00',
  )
  expect(appendGrantedGiftText('Hello', { giftStatus: 'FAILED' })).toBe('Hello')
})

/** Referral codes, and the interpretation time that they bring a new account. */
import type { KolInviteValidation } from '../../src/shared/service/account'
import type { InviteGiftResult } from '../../src/shared/service/signIn'
import type { World } from './world'

const GIFT_SECONDS = 1800

/** Any other code brings its gift. */
const UNKNOWN_CODE = 'XXXXXXXX'
const SPENT_CODE = 'ZZZZZZZZ'

const giftOf = (world: World, userId: string): { seconds: number } =>
  world.area(`referral gift of ${userId}`, () => ({ seconds: 0 }))

export const giftedSeconds = (world: World, userId: string): number => giftOf(world, userId).seconds

export const checkReferral = (code: string): KolInviteValidation => ({
  valid: code !== '' && code !== UNKNOWN_CODE,
  rewardAvailable: code !== SPENT_CODE,
  giftSeconds: GIFT_SECONDS,
})

/** What a sign-in with the code brings, and why it may bring nothing. */
export function redeemReferral(
  world: World,
  code: string,
  { userId, isNew }: { userId: string; isNew: boolean },
): InviteGiftResult {
  const { valid, rewardAvailable } = checkReferral(code)
  if (!code) return { giftStatus: 'NOT_PROVIDED' }
  if (!valid) return { giftStatus: 'FAILED', failureReason: 'CODE_NOT_FOUND' }
  if (!isNew) return { giftStatus: 'FAILED', failureReason: 'EXISTING_USER' }
  if (!rewardAvailable) return { giftStatus: 'QUOTA_EXHAUSTED' }
  giftOf(world, userId).seconds = GIFT_SECONDS
  return { giftStatus: 'GRANTED', grantedSeconds: GIFT_SECONDS }
}

/** What a sign-in brought along, in words. */
import type { InviteGiftResult, LoginGift } from '@/core/account'
import { formatDateTime, formatDurationClock } from '@/core/platform'
import { type MessageKey, t } from '@/locales'

/**
 * `type` doubles as the name of the method that shows the notice: `announceInvite` calls
 * `message[notice.type]`, so a new value needs a method of that name.
 */
export interface GiftNotice {
  type: 'success' | 'warning'
  text: string
}

/** Why an invitation brought nothing; the first reason that holds is told. */
const REFUSALS: readonly [reasons: readonly string[], message: MessageKey][] = [
  [['QUOTA_EXHAUSTED'], 'auth.inviteCodeQuotaExhausted'],
  [['EXISTING_USER'], 'auth.inviteGiftExistingUser'],
  [['CODE_DISABLED'], 'auth.inviteGiftCodeDisabled'],
  [['CODE_EXPIRED'], 'auth.inviteGiftCodeExpired'],
  [['RULE_DISABLED'], 'auth.inviteGiftRuleDisabled'],
  [['CODE_NOT_FOUND', 'CODE_UNAVAILABLE'], 'auth.inviteGiftCodeUnavailable'],
]

/**
 * Rounds to the nearest minute: 89 seconds give 1, 90 give 2, and fewer than 30 give 0. Null and
 * undefined count as 0.
 */
export const toMinutes = (seconds: number | null | undefined): number => Math.round((seconds ?? 0) / 60)

const isGiftGranted = (gift: LoginGift): boolean => gift.giftStatus === 'GRANTED'

function describeGranted({ grantedSeconds, validEndTime }: InviteGiftResult): string {
  const minutes = toMinutes(grantedSeconds)
  return validEndTime
    ? t('auth.inviteGiftGrantedWithExpiry', { minutes, date: formatDateTime(validEndTime) })
    : t('auth.inviteGiftGranted', { minutes })
}

/** The greeting after a sign-in, with the gift for the first one. */
export function appendGrantedGiftText(text: string, gift?: LoginGift | null): string {
  // A gift that wasn't granted is passed over in silence here, while `describeInviteGift` warns
  // about it.
  if (!gift || !isGiftGranted(gift)) return text
  const time = formatDurationClock(gift.grantedSeconds)
  const date = formatDateTime(gift.validEndTime)
  return `${text} · ${t('giftCredit.firstLoginGiftReceived', { time, date })}`
}

export function describeInviteGift(gift?: InviteGiftResult | null): GiftNotice | null {
  // Null means that there is nothing to tell, and the caller shows no message.
  if (!gift || gift.giftStatus === 'NOT_PROVIDED') return null
  if (isGiftGranted(gift)) return { type: 'success', text: describeGranted(gift) }
  const isUsedUp = gift.giftStatus === 'QUOTA_EXHAUSTED'
  // A used-up quota is known by the status alone, so any failure reason is ignored then. A missing
  // reason becomes an empty string, which no entry lists, and ends in the general message.
  const reason = isUsedUp ? 'QUOTA_EXHAUSTED' : (gift.failureReason ?? '')
  const refusal = REFUSALS.find(([reasons]) => reasons.includes(reason))
  return { type: 'warning', text: t(refusal?.[1] ?? 'auth.inviteGiftUnavailable') }
}

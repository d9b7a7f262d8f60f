/** What the discount's card and dialog say about the organisation's standing. */
import { getCurrentRegion } from '@/core/region'
import { formatNumber, getCurrentLocale, t } from '@/locales'
import type { EnterpriseStatistics } from '@shared/service/organisationCosts'
import { buildDiscountProgress, type DiscountProgress } from '../../money/discountProgress'
import { createMoneyFormatter } from '../../money/formatMoney'
import { NO_FIGURE } from '../../report/format'

export interface SummaryItem {
  label: string
  value: string
}

export const moneyOf = (statistics: EnterpriseStatistics | null): ((amount: number) => string) =>
  createMoneyFormatter(getCurrentLocale(), statistics?.currency, getCurrentRegion()).format

/**
 * Takes whole percents: 15 is divided to 0.15, which the percent style shows as 15%. Up to two
 * decimals survive, so 12.5 is not rounded.
 */
export function formatDiscount(percent: number): string {
  if (percent === 0) return t('dashboard.noDiscount')
  return t('discountTiers.percentOff', {
    percent: formatNumber(percent / 100, { style: 'percent', maximumFractionDigits: 2 }),
  })
}

/** The service's own figures are enough for the card, until it names no further tier. */
export function discountBar(statistics: EnterpriseStatistics | null, configs: unknown) {
  // The tiers are consulted only when the service reports exactly 0 to the next tier and the
  // spending is known. A missing spending counts as -1 and fails the test.
  const needsTiers = statistics?.amountToNextTier === 0 && (statistics.cycleSpendingAmount ?? -1) >= 0
  const progress = buildDiscountProgress(statistics, needsTiers ? configs : [])
  const { spent, remaining, retentionTarget } = progress
  const top = progress.tiers.at(-1)
  // Without tiers `top?.endAmount` is undefined, which differs from null, so this returns as well.
  // Below it, the top tier exists and is open-ended.
  if (remaining !== 0 || spent === null || top?.endAmount !== null) return progress
  if (spent >= top.startAmount) return { ...progress, percent: 100, targetAmount: null }
  // With 6000 spent and a top tier from 8000 on, the bar stands at 75 percent of 8000.
  return retentionTarget
    ? { ...progress, percent: (spent / top.startAmount) * 100, targetAmount: top.startAmount }
    : progress
}

/** What comes next for the organisation, as far as that can be told. */
export function outlookOf(progress: DiscountProgress, money: (amount: number) => string): SummaryItem | null {
  const { tiers, position, remaining, nextTier, retentionRemaining, currentDiscountPercent } = progress
  const top = tiers.at(-1)
  // The order of these cases decides the wording, and a met target goes first. An empty tier list
  // gets here only through `retentionReached`, and then shows no figure.
  if (progress.retentionReached || (position === tiers.length - 1 && top?.endAmount === null)) {
    return {
      label: t('discountTiers.targetMet'),
      value: top ? formatDiscount(top.discountPercent) : NO_FIGURE,
    }
  }
  if (progress.retentionTarget && retentionRemaining !== null) {
    return { label: t('discountTiers.toRetain'), value: money(retentionRemaining) }
  }
  // Both 0 and null fall through to the current discount. Without a known next tier, the label
  // names no level.
  if (remaining) {
    const label = nextTier
      ? t('discountTiers.toLevel', { level: nextTier.tierLevel })
      : t('dashboard.nextTierIn')
    return { label, value: money(remaining) }
  }
  if (currentDiscountPercent === null) return null
  return { label: t('dashboard.currentDiscount'), value: formatDiscount(currentDiscountPercent) }
}

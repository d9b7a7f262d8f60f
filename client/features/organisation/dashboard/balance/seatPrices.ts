/*
 * Loads the seat packages on sale for an account and words their prices for the current locale and
 * region.
 */
import type { EnterpriseAccountId } from '@/core/account'
import { getCurrentRegion } from '@/core/region'
import { getCurrentLocale, t } from '@/locales'
import { getEnterpriseSubscriptionPackages, type SeatPackage } from '../../membership/seatPackages'
import { createMoneyFormatter } from '../../money/formatMoney'

const ON_SALE = 1
/**
 * Turns a currency sign into the code for the formatter, with both widths of the yen sign read as
 * CNY. Anything else is passed on unchanged.
 */
const CURRENCY_SIGNS: Record<string, string> = { $: 'USD', '¥': 'CNY', '￥': 'CNY' }

/** Those that can be bought, the shortest term first. */
export async function loadSeatPrices(accountId: EnterpriseAccountId): Promise<SeatPackage[]> {
  return (await getEnterpriseSubscriptionPackages(accountId))
    .filter(({ status, discountedPrice }) => status === ON_SALE && discountedPrice >= 0)
    .filter(({ creditMonth }) => Number.isInteger(creditMonth) && creditMonth > 0)
    .toSorted((a, b) => a.creditMonth - b.creditMonth)
}

export function formatSeatPrice({ discountedPrice, currency, creditMonth: count }: SeatPackage): string {
  const format = createMoneyFormatter(
    getCurrentLocale(),
    CURRENCY_SIGNS[currency] ?? currency,
    getCurrentRegion(),
  )
  const price = format.format(discountedPrice)
  if (count === 1) return t('dashboard.seatPriceMonthly', { price })
  // One month was handled above and twelve read as a year; a package of 3 months gets the general
  // wording with its count.
  return t(count === 12 ? 'dashboard.seatPriceYearly' : 'dashboard.seatPriceTerm', { price, count })
}

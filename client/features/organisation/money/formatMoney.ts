/** How amounts of an organisation's money are written. */
import { getCurrentRegion, type Region, REGION_CURRENCY } from '@/core/region'
import { formatMoney } from '@/locales'
import { EnterpriseCreditRecordType } from '@shared/service/organisation'

/** A `change` has a sign unless it is zero. */
export function formatOrganizationMoney(amount: number, style: 'balance' | 'change' = 'balance'): string {
  const isSigned = style === 'change' || amount < 0
  // `exceptZero` also drops the sign of an amount that rounds to zero; adding 0 drops that of -0.
  return formatMoney(amount + 0, REGION_CURRENCY[getCurrentRegion()], {
    signDisplay: isSigned ? 'exceptZero' : 'auto',
  })
}

/** For prices and thresholds: with decimals only where there are any. */
export function createMoneyFormatter(locale: string, currency: unknown, region: Region): Intl.NumberFormat {
  const isCode = typeof currency === 'string' && /^[a-z]{3}$/i.test(currency)
  return new Intl.NumberFormat(locale, {
    style: 'currency',
    currency: isCode ? currency.toUpperCase() : REGION_CURRENCY[region],
    currencyDisplay: 'narrowSymbol',
    minimumFractionDigits: 0,
    maximumFractionDigits: 2,
  })
}

/** The ledger stores what was spent with either sign. */
export const signedLedgerAmount = (amount: number, transactionType: number | null | undefined): number =>
  transactionType === EnterpriseCreditRecordType.SPEND ? -Math.abs(amount) : amount

export const roundMoney = (amount: number): number => Math.round((amount + Number.EPSILON) * 100) / 100

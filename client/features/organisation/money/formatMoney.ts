/** How amounts of an organisation's money are written. */
import { getCurrentRegion, type Region } from '@/core/region'
import { EnterpriseCreditRecordType } from '@shared/service/organisation'

const regionCurrency = (region: Region): string => (region === 'cn' ? 'CNY' : 'USD')

/** Making a format costs far more than using it, and a ledger uses one for every cell. */
const fixedFormats = new Map<string, Intl.NumberFormat>()

function fixedFormat(region: Region, signDisplay: 'auto' | 'exceptZero'): Intl.NumberFormat {
  const key = `${region} ${signDisplay}`
  const format =
    fixedFormats.get(key) ??
    new Intl.NumberFormat(region === 'cn' ? 'zh-CN' : 'en-US', {
      style: 'currency',
      currency: regionCurrency(region),
      currencyDisplay: 'narrowSymbol',
      signDisplay,
    })
  fixedFormats.set(key, format)
  return format
}

/** In the region's own form, whatever the language. A `change` has a sign unless it is zero. */
export function formatOrganizationMoney(amount: number, style: 'balance' | 'change' = 'balance'): string {
  const isSigned = style === 'change' || amount < 0
  // `exceptZero` also drops the sign of an amount that rounds to zero; adding 0 drops that of -0.
  return fixedFormat(getCurrentRegion(), isSigned ? 'exceptZero' : 'auto').format(amount + 0)
}

/** For prices and thresholds: in the user's language, with decimals only where there are any. */
export function createMoneyFormatter(locale: string, currency: unknown, region: Region): Intl.NumberFormat {
  const isCode = typeof currency === 'string' && /^[a-z]{3}$/i.test(currency)
  return new Intl.NumberFormat(locale, {
    style: 'currency',
    currency: isCode ? currency.toUpperCase() : regionCurrency(region),
    currencyDisplay: 'narrowSymbol',
    minimumFractionDigits: 0,
    maximumFractionDigits: 2,
  })
}

/** The ledger stores what was spent with either sign. */
export const signedLedgerAmount = (amount: number, transactionType: number | null | undefined): number =>
  transactionType === EnterpriseCreditRecordType.SPEND ? -Math.abs(amount) : amount

export const roundMoney = (amount: number): number => Math.round((amount + Number.EPSILON) * 100) / 100

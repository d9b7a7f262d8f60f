/** A thousand or more, with its digits in groups. */
const GROUPED = /^[1-9]\d{0,2}([.,]\d{3})+(?!\d)/

/**
 * What people type as "12,5" or "12.5", as "1,000" or "1.000", and with a Chinese or Japanese keyboard as "１００". A
 * number field would drop the comma of each.
 */
export const readNumber = (typed: number | string): number =>
  Number(
    String(typed)
      .normalize('NFKC')
      .trim()
      .replace(GROUPED, (digits) => digits.replace(/[.,]/g, ''))
      .replace(',', '.'),
  )

/** What every call about the books has in common: who may ask, for which dates, and how much at once. */
import { REPORT_TOO_LARGE_CODE } from '../../../../src/shared/service/organisationCosts'
import { type Answer, type AnyCall, type Handler, type Refusal, text } from '../../http'
import { regionOf } from '../../login'
import { invalid } from '../../records/access'
import type { World } from '../../world'
import { asAdministrator } from '../rights'
import { type Books, booksOf } from './books'
import { type Bucket, bucketsOf } from './calendar'

/**
 * Exactly this many rows still pass; one more is refused.
 */
export const REPORT_LIMIT = 10_000
/**
 * A leap year of 366 days and one day to spare.
 */
const LONGEST_TREND_MS = 367 * 86_400_000

type Dates = { get(name: 'startDate' | 'endDate'): string | null }

/**
 * The handler runs inside asAdministrator, and the books are asked for anew at each call, in the
 * region of that call. NoInfer keeps the handler's answer from deciding what Data is.
 */
export const withBooks = <Given extends AnyCall, Data>(
  world: World,
  handler: (call: Given, books: Books) => NoInfer<Answer<Data>>,
): Handler<Given, Data> =>
  asAdministrator<Given, Data>(world, (call, { organisation }) =>
    handler(call, booksOf(world, organisation, regionOf(call))),
  )

/** Both ends belong to the range; one that is left out is open. */
export const rangeOf = (query: Dates) => ({
  from: Number(query.get('startDate') ?? 0),
  to: Number(query.get('endDate') ?? Infinity),
})

/**
 * A date that is no number becomes NaN, which fails both comparisons and leaves no rows.
 */
export function within<Row extends { time: number }>(rows: readonly Row[], query: Dates): Row[] {
  const { from, to } = rangeOf(query)
  return rows.filter(({ time }) => from <= time && time <= to)
}

export function bucketsFor(call: AnyCall & { query: Dates }, unit: 'day' | 'month'): Bucket[] | Refusal {
  const { from, to } = rangeOf(call.query)
  // Written as a negation so that NaN is refused as well. A missing end date is infinite and
  // therefore too long, so a trend needs an end.
  if (!(from <= to && to - from <= LONGEST_TREND_MS)) return invalid('Name a range of at most a year')
  try {
    return bucketsOf(from, to, unit, text(call.headers['x-timezone']) || 'UTC')
  } catch (error) {
    // Only a RangeError is put down to the time zone the client named; other errors go on to the
    // caller.
    if (error instanceof RangeError) return invalid('Unknown time zone')
    throw error
  }
}

/**
 * Unlike within(), this leaves the end out, so a row at the very moment where one bucket ends and
 * the next begins is counted once.
 */
export const inBucket = <Row extends { time: number }>(rows: readonly Row[], { from, to }: Bucket): Row[] =>
  rows.filter(({ time }) => from <= time && time < to)

/**
 * Too many rows are refused as a whole, with the limit in the answer, and never cut short.
 */
export const reportOf = <Row>(rows: Row[]): { data: { rows: Row[] } } | Refusal =>
  rows.length > REPORT_LIMIT
    ? { code: REPORT_TOO_LARGE_CODE, msg: 'The report is too large', data: { limit: REPORT_LIMIT } }
    : { data: { rows } }

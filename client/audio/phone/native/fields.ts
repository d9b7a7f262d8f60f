/**
 * What a diagnostic may carry is listed, never what it may not: a field without a filter, or whose
 * value its filter doesn't know, stays on the phone.
 */
import { fieldsOf } from '@shared/util/record'

export type Fields = Record<string, unknown>

const MAX_STEPS = 8

/** Answers what may be reported of a value; undefined drops it. */
export type Filter = (value: unknown) => unknown

export function keepListedFields(given: unknown, filters: Readonly<Record<string, Filter>>): Fields {
  const fields = fieldsOf(given)
  const kept: Fields = {}
  for (const [name, filter] of Object.entries(filters)) {
    const value = filter(fields[name])
    if (value !== undefined) kept[name] = value
  }
  return kept
}

/** One filter for many fields. */
export const all = <Name extends string>(names: readonly Name[], filter: Filter): Record<Name, Filter> =>
  Object.fromEntries(names.map((name) => [name, filter])) as Record<Name, Filter>

export const flag: Filter = (value) => (typeof value === 'boolean' ? value : undefined)

export const word =
  (words: readonly string[]): Filter =>
  (value) =>
    typeof value === 'string' && words.includes(value) ? value : undefined

export const textLike =
  (pattern: RegExp): Filter =>
  (value) =>
    typeof value === 'string' && pattern.test(value) ? value : undefined

export const integer: Filter = (value) => (Number.isSafeInteger(value) ? value : undefined)

/** Rounded and limited; anything but a finite number is dropped. */
export const numberWithin =
  (low: number, high: number) =>
  (value: unknown): number | undefined =>
    typeof value === 'number' && Number.isFinite(value)
      ? Math.min(high, Math.max(low, Math.round(value)))
      : undefined

/** The last steps of a list, as [stage, number, number]. */
export const trailOf =
  (stages: readonly string[], first: Filter, second: Filter, { needsNumbers = false } = {}): Filter =>
  (value) => {
    if (!Array.isArray(value)) return undefined
    const isStep = (step: unknown): step is [string, unknown, unknown] =>
      Array.isArray(step) &&
      stages.includes(step[0]) &&
      (!needsNumbers || (Number.isFinite(step[1]) && Number.isFinite(step[2])))
    return value
      .slice(-MAX_STEPS)
      .filter(isStep)
      .map((step) => [step[0], first(step[1]), second(step[2])])
  }

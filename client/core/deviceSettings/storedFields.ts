/** Takes stored records apart: only values that fit reach the configuration. */
import { fieldsOf, isRecord } from '@shared/util/record'

export type StoredRecord = Record<string, unknown>

/** For fields with few possible values: which they are. */
type Choices<T> = { readonly [Field in keyof T]?: readonly T[Field][] }

function isSameKind(value: unknown, standard: unknown): boolean {
  // A field without a value by default holds an id.
  if (standard === null) return value === null || typeof value === 'string'
  return typeof value === typeof standard && isRecord(value) === isRecord(standard)
}

/**
 * The defaults with the stored values laid over them. A value of another kind, or none of the allowed
 * ones, gives way to the default; fields that the defaults lack stay, they are another version's.
 */
export function layOver<T extends object>(defaults: T, stored: unknown, choices: Choices<T> = {}): T {
  const standards = defaults as StoredRecord
  const fitting = Object.entries(fieldsOf(stored)).filter(([field, value]) => {
    const allowed: readonly unknown[] | undefined = Object.hasOwn(choices, field)
      ? choices[field as keyof T]
      : undefined
    if (allowed) return allowed.includes(value)
    return !Object.hasOwn(standards, field) || isSameKind(value, standards[field])
  })
  return { ...defaults, ...Object.fromEntries(fitting) }
}

export const clamp = (value: number, min: number, max: number): number => Math.min(max, Math.max(min, value))

/** The value as a number within its limits; the standard when it is none. */
export function boundedNumber(value: unknown, standard: number, min: number, max = Infinity): number {
  const number = Number(value ?? Number.NaN)
  return Number.isFinite(number) ? clamp(number, min, max) : standard
}

export type Fields = Record<string, unknown>

/** An object with named fields: not null, not a list. */
export const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** The fields of a record; none for anything else. */
export const fieldsOf = (value: unknown): Fields => (isRecord(value) ? value : {})

/** A text with something in it; nothing for anything else. */
export const textOf = (value: unknown): string | undefined =>
  typeof value === 'string' && value !== '' ? value : undefined

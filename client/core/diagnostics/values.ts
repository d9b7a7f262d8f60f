/** How single values may leave the client in a diagnostic record. */
import type { DiagnosticFields } from './types'

export const MAX_DIAGNOSTIC_TEXT_LENGTH = 500

export const cutText = (text: string, length: number): string =>
  text.length > length ? `${text.slice(0, length)}...` : text

function asText(value: unknown): string {
  try {
    return JSON.stringify(value) ?? String(value)
  } catch {
    // Records that contain themselves still have a plain text form.
    return String(value)
  }
}

export type DiagnosticValue = string | number | boolean | null

export function sanitizeDiagnosticValue(value: unknown): DiagnosticValue {
  if (value === null || value === undefined) return null
  if (typeof value === 'boolean') return value
  if (typeof value === 'number') return Number.isFinite(value) ? value : null
  return cutText(typeof value === 'string' ? value : asText(value), MAX_DIAGNOSTIC_TEXT_LENGTH)
}

export const sanitizeDiagnosticProperties = (properties: DiagnosticFields): Record<string, DiagnosticValue> =>
  Object.fromEntries(
    Object.entries(properties).map(([name, value]) => [name, sanitizeDiagnosticValue(value)]),
  )

/**
 * Labels and ids of devices, tracks and streams name people and machines: reports carry only this hash,
 * which still shows that two of them are the same.
 */
export function hashDiagnosticValue(value: string | null | undefined): string | null {
  if (!value) return null
  let hash = 0
  for (let index = 0; index < value.length; index += 1) {
    hash = (Math.imul(hash, 31) + value.charCodeAt(index)) | 0
  }
  return Math.abs(hash).toString(36)
}

export const finiteNumber = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) ? value : null

/** The fields of an outside value, or none when it has no fields. */
export const fieldsOf = (value: unknown): DiagnosticFields =>
  (typeof value === 'object' || typeof value === 'function') && value !== null
    ? (value as DiagnosticFields)
    : {}

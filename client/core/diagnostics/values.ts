/** How single values may leave the client in a report. */
import type { DiagnosticFields } from './types'

const MAX_PROPERTY_LENGTH = 500
/** The patterns below take seconds on much longer texts. What they haven't seen isn't reported. */
const MAX_CHECKED_LENGTH = 10_000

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

/** Paths of pages and of the service in which a code follows that opens a call or a presentation. */
const CODE_IN_PATH =
  /(\/(?:call|speech-share|call_link\/public|speech_share\/public\/session)\/)[^/?#\s"'\\]+/gi
const SECRET_PARAMETER =
  /([?&#](?:state|invite\w*|[\w-]*(?:token|code|ticket|room|credential|password|secret))=)[^&#\s"'\\]+/gi
const ACCESS_TOKEN = /\beyJ[\w-]+\.[\w-]+(?:\.[\w-]*)?/g

/** The text as a report may carry it: without what opens something or signs somebody in. */
export const reportableText = (text: string): string =>
  text
    .slice(0, MAX_CHECKED_LENGTH)
    .replace(CODE_IN_PATH, '$1~')
    .replace(SECRET_PARAMETER, '$1~')
    .replace(ACCESS_TOKEN, '~')

/** A record of an outside service's own making, with every text of it made reportable. */
export const reportableFields = <T extends DiagnosticFields>(record: T): T =>
  Object.fromEntries(
    Object.entries(record).map(([name, value]) => [
      name,
      typeof value === 'string' ? reportableText(value) : value,
    ]),
  ) as T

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
  const text = reportableText(typeof value === 'string' ? value : asText(value))
  return text.length > MAX_PROPERTY_LENGTH ? `${text.slice(0, MAX_PROPERTY_LENGTH)}...` : text
}

export const sanitizeDiagnosticProperties = (properties: DiagnosticFields): Record<string, DiagnosticValue> =>
  Object.fromEntries(
    Object.entries(properties).map(([name, value]) => [name, sanitizeDiagnosticValue(value)]),
  )

export const finiteNumber = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) ? value : null

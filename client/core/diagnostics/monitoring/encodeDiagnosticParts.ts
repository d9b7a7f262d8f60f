/** Packs one record into text parts that the monitoring service stores without cutting them. */
import { quietly } from '../quietly'
import type { DiagnosticFields } from '../types'

const PART_LENGTH = 480
/**
 * Exactly six parts of 480, so a record within the limit never needs a field beyond a5.
 */
const MAX_ENCODED_LENGTH = 2880
const MAX_TRIMMED_TEXT_LENGTH = 96
const DETAIL_FIELDS = new Set(['trail', 'native', 'nativeTrail', 'progress', 'stages'])

export function splitText(text: string, length: number): string[] {
  const parts: string[] = []
  // The last part may be shorter, and an empty text gives no parts. Joining the parts in order
  // restores the text exactly.
  for (let start = 0; start < text.length; start += length) parts.push(text.slice(start, start + length))
  return parts
}

function withoutDetail(record: DiagnosticFields): DiagnosticFields {
  const kept: DiagnosticFields = {}
  for (const [name, value] of Object.entries(record)) {
    // Listed names go whatever they hold; under other names arrays and objects go too, while null
    // stays.
    if (DETAIL_FIELDS.has(name) || (typeof value === 'object' && value !== null)) continue
    kept[name] = typeof value === 'string' ? value.slice(0, MAX_TRIMMED_TEXT_LENGTH) : value
  }
  return { ...kept, detail_omitted: true }
}

/**
 * Tries three forms from richest to poorest and measures the JSON, not the fields. A record of
 * 2881 characters is already trimmed.
 */
function encode(record: DiagnosticFields): string {
  const whole = JSON.stringify({ ...record })
  if (whole.length <= MAX_ENCODED_LENGTH) return whole
  const trimmed = JSON.stringify(withoutDetail(record))
  if (trimmed.length <= MAX_ENCODED_LENGTH) return trimmed
  const { runtime_id, attempt_id, event } = record
  // JSON.stringify leaves out ids that are undefined, so a record without them still gives valid
  // JSON.
  return JSON.stringify({ schema: 1, runtime_id, attempt_id, event, detail_omitted: true })
}

/** `parts` numbered texts from `a0` on; joined in order they are the record's JSON. */
export function encodeDiagnosticParts(record: DiagnosticFields): DiagnosticFields {
  const parts = quietly(() => splitText(encode(record), PART_LENGTH), ['{"encoding_failed":true}'])
  return {
    schema: 3,
    parts: parts.length,
    ...Object.fromEntries(parts.map((part, index) => [`a${index}`, part])),
  }
}

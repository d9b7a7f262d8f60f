// @vitest-environment node
import { expect, test } from 'vitest'
import { encodeDiagnosticParts } from './encodeDiagnosticParts'
import type { DiagnosticFields } from '../types'

/** What the receiver does with the parts. */
function decode({ parts, ...rest }: DiagnosticFields): DiagnosticFields {
  // Parts are read by number, from a0 up to `parts` minus one, so the order of the fields in the
  // record doesn't matter.
  const texts = Array.from({ length: Number(parts) }, (_, index) => String(rest[`a${index}`]))
  expect(texts.every((text) => text.length <= 480)).toBe(true)
  return JSON.parse(texts.join(''))
}

/** A record whose JSON has exactly this length. */
function recordOfLength(length: number): DiagnosticFields {
  const record = { event: 'x', trail: [1], text: '' }
  // With an empty text the JSON takes 35 characters. JSON leaves é unescaped and it counts as one
  // character, so a length of 2880 needs 2845 of them.
  return { ...record, text: 'é'.repeat(length - JSON.stringify(record).length) }
}

test('a record that fits travels whole, one character more costs its detail', () => {
  const fitting = recordOfLength(2880)
  const encoded = encodeDiagnosticParts(fitting)
  expect(encoded).toMatchObject({ schema: 3, parts: 6 })
  expect(encoded).not.toHaveProperty('a6')
  expect(decode(encoded)).toEqual(fitting)

  // At 2881 the trail goes and the text is cut to 96 characters; what remains fits, so the event
  // survives.
  expect(decode(encodeDiagnosticParts(recordOfLength(2881)))).toEqual({
    event: 'x',
    text: 'é'.repeat(96),
    detail_omitted: true,
  })
})

test('what is too long even without detail keeps its name, and a failure is told as such', () => {
  // Ninety characters stay under the cut at 96, so trimming shortens nothing and sixty such fields
  // still exceed 2880.
  const many = Object.fromEntries(
    Array.from({ length: 60 }, (_, index) => [`field_${index}`, 'x'.repeat(90)]),
  )
  const named = { runtime_id: 'rt_1', attempt_id: 'rt_1-1', event: 'progress_gap' }
  expect(decode(encodeDiagnosticParts({ ...many, ...named }))).toEqual({
    schema: 1,
    ...named,
    detail_omitted: true,
  })

  const endless: DiagnosticFields = {}
  // A record that contains itself makes JSON.stringify throw.
  endless.self = endless
  expect(encodeDiagnosticParts(endless)).toEqual({ schema: 3, parts: 1, a0: '{"encoding_failed":true}' })
})

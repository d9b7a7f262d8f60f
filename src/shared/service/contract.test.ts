/*
 * Runs one small schema through the lenient field readers and checks both what is read and which
 * faults are reported. Each input goes first through `v.parse`, whose faults reach `console.warn`,
 * then through `readStrictly`, which must return the same faults and log nothing. The other tests
 * cover dropped rows and fallback lists that must not be shared.
 */
import * as v from 'valibot'
import { afterEach, expect, it, vi } from 'vitest'
import { list, nullish, object, optional, readStrictly } from './contract'

const row = object({ id: v.number() })
const answer = object({
  note: optional(v.string()),
  owner: nullish(v.string()),
  count: optional(v.number(), 0),
  rows: optional(list(row), []),
})

afterEach(() => vi.restoreAllMocks())

/**
 * In the order of the schema's fields. `rows` says `unknown` because a `v.custom` check has no
 * type name to give.
 */
const FAULTS = [
  'note: expected string',
  'owner: expected string',
  'count: expected number',
  'rows: expected unknown',
]

it.each<[string, object, object, string[]]>([
  ['absent fields', {}, { count: 0, rows: [] }, []],
  ['nulls', { note: null, owner: null, count: null, rows: null }, { owner: null, count: 0, rows: [] }, []],
  ['blank text', { note: '', owner: '', count: '' }, { note: '', owner: '', count: 0, rows: [] }, []],
  [
    'fields of another type, and says which',
    { note: 1, owner: 1, count: 'secret', rows: {} },
    { count: 0, rows: [] },
    FAULTS,
  ],
  [
    'unknown fields',
    { new: 1, rows: [{ id: 1, new: 2 }] },
    { new: 1, count: 0, rows: [{ id: 1, new: 2 }] },
    [],
  ],
])('reads %s', (_, given, read, faults) => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(v.parse(answer, given)).toEqual(read)
  expect(warn.mock.calls.map(([, fault]) => fault)).toEqual(faults)
  // Without this, the calls made by `v.parse` would fail the last check.
  warn.mockClear()
  expect(readStrictly(answer, given)).toEqual({ output: read, faults })
  expect(warn).not.toHaveBeenCalled()
})

it('drops a bad row and logs where it fails, but not what it held', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(v.parse(list(row), [{ id: 1 }, { id: 'secret' }, { id: 3 }])).toEqual([{ id: 1 }, { id: 3 }])
  expect(warn).toHaveBeenCalledExactlyOnceWith(expect.any(String), 'row.id: expected number')
})

// An absent field takes the schema's default, a null one the fallback function, so both ways are
// tried.
it.each([{}, { rows: null }])('gives each answer a fallback list of its own: %j', (given) => {
  v.parse(answer, given).rows.push({ id: 1 })
  expect(v.parse(answer, given).rows).toEqual([])
})

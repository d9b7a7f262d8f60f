import * as v from 'valibot'
import { afterEach, expect, it, vi } from 'vitest'
import { list, nullish, object, optional } from './contract'

const row = object({ id: v.number() })
const answer = object({
  note: optional(v.string()),
  owner: nullish(v.string()),
  count: optional(v.number(), 0),
  rows: optional(list(row), []),
})

afterEach(() => vi.restoreAllMocks())

it.each([
  ['absent fields', {}, { count: 0, rows: [] }],
  ['nulls', { note: null, owner: null, count: null, rows: null }, { owner: null, count: 0, rows: [] }],
  ['fields of another type', { note: 1, owner: 1, count: '3', rows: {} }, { count: 0, rows: [] }],
  ['unknown fields', { new: 1, rows: [{ id: 1, new: 2 }] }, { new: 1, count: 0, rows: [{ id: 1, new: 2 }] }],
])('reads %s', (_, given, read) => {
  expect(v.parse(answer, given)).toEqual(read)
})

it('drops a bad row and logs where it fails, but not what it held', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(v.parse(list(row), [{ id: 1 }, { id: 'secret' }, { id: 3 }])).toEqual([{ id: 1 }, { id: 3 }])
  expect(warn).toHaveBeenCalledExactlyOnceWith(expect.any(String), 'id: expected number')
})

it.each([{}, { rows: null }])('gives each answer a fallback list of its own: %j', (given) => {
  v.parse(answer, given).rows.push({ id: 1 })
  expect(v.parse(answer, given).rows).toEqual([])
})

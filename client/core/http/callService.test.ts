/*
 * Checks callService from the typed call down to the request that a fake service receives, and
 * back to the value or error its caller gets. One sample call with path, query, body and answer
 * schema serves nearly all cases, at run time and in type assertions. Mocks are restored after
 * each test, so a silenced console doesn't carry over.
 */
import * as v from 'valibot'
import { afterEach, expect, expectTypeOf, it, vi } from 'vitest'
import { defineCall, file, object, optional } from '@shared/service/contract'
import { type CallInput, callService } from './callService'
import { UnexpectedAnswerError } from './errors'
import { fakeInterface, fakeService, ok, refused } from './testing/fakeService'

/**
 * The query has only optional fields and the note has a default, so leaving out a part and filling
 * in an answer can both be tested.
 */
const removeWord = defineCall('DELETE /lists/{list}/words/{word}', {
  query: object({ force: optional(v.boolean()) }),
  body: object({ reason: v.string() }),
  answer: object({ left: v.number(), note: optional(v.string(), '') }),
})
/**
 * The word holds a slash, a space, a question mark and a hash, each of which would change the URL
 * if left unencoded.
 */
const input = { path: { list: 7, word: '../a b?#' }, query: { force: true }, body: { reason: 'typo' } }

afterEach(() => vi.restoreAllMocks())

it('sends each part where it belongs and answers what the schema read', async () => {
  const { calls } = fakeService(ok({ left: 2 }))
  const answer = await callService(removeWord, input)
  expect(answer).toEqual({ left: 2, note: '' })
  expect(calls[0]).toMatchObject({
    method: 'delete',
    url: '/lists/7/words/..%2Fa%20b%3F%23',
    params: { force: true },
    data: '{"reason":"typo"}',
  })
  expectTypeOf(answer).toEqualTypeOf<{ left: number; note: string }>()
  // Only the query may be left out, since none of its fields is required.
  expectTypeOf<Omit<typeof input, 'query'>>().toExtend<CallInput<typeof removeWord>>()
  expectTypeOf<Omit<typeof input, 'path'>>().not.toExtend<CallInput<typeof removeWord>>()
  expectTypeOf<Omit<typeof input, 'body'>>().not.toExtend<CallInput<typeof removeWord>>()
})

it.each([
  [{}, 1],
  [{ showError: false }, 0],
  [{ auxiliaryRequest: true }, 0],
])('fails on an unexpected answer; with %j it shows %i toast', async (options, toastCount) => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const { toasts } = fakeInterface()
  // A string where the schema wants a number; its text is chosen so that the log can be searched
  // for it.
  fakeService(ok({ left: 'secret' }))
  const error: unknown = await callService(removeWord, input, options).catch((failure: unknown) => failure)
  expect(error).toBeInstanceOf(UnexpectedAnswerError)
  expect(error).toMatchObject({ details: 'left: expected number' })
  expect(toasts).toHaveLength(toastCount)
  expect(String(log.mock.calls)).not.toContain('secret')
})

// A refusal must not be run through the answer schema, or the missing data would hide the business
// code.
it('leaves a refusal a refusal, though it has no data', async () => {
  fakeService(refused(7, 'No such word'))
  await expect(callService(removeWord, input)).rejects.toMatchObject({ businessCode: 7 })
})

it('hands a download over as it came', async () => {
  const body = new Blob(['a,b'])
  fakeService({ body })
  expect((await callService(defineCall('GET /words.csv', { answer: file }))).data).toBe(body)
})

/*
 * Checks which words `failureText` picks for five kinds of failure, all with the same fallback
 * key, whose English text is "Failed to save transcript".
 */
import { AxiosError } from 'axios'
import { expect, test } from 'vitest'
import { BusinessError } from '@/core/http'
import { failureText } from './failureText'

// In the 401 row the expected words are neither the response's message nor the fallback, so they
// must come from `serviceWords`, which is asked first.
test.each([
  ['the service refused', new BusinessError('Too long', { responseMessage: 'Too long' }), 'Too long'],
  [
    'the service was not reached',
    new AxiosError('Network Error', 'ERR_NETWORK'),
    'Failed to save transcript',
  ],
  [
    'the sign-in has expired',
    Object.assign(new AxiosError('status 401'), {
      response: { status: 401 },
      responseMessage: 'Please sign in again',
    }),
    'Login expired, please login again',
  ],
  ['another window has signed out', new Error('session_identity_changed'), 'Failed to save transcript'],
  ['a limit of ours was passed', new Error('The file is too large'), 'The file is too large'],
])('%s: the notice is in words that are meant for people', (_, error, text) => {
  expect(failureText(error, 'transTaskPage.paragraphEditSaveFailed')).toBe(text)
})

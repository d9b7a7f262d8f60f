/*
 * Checks the order in which the text for the user is chosen: message key, raw message, fallback.
 */
import { expect, it } from 'vitest'
import { resolveUserErrorMessage, withUserMessage } from './userMessage'

it('prefers the error’s message for the user, then its own words, then the fallback', () => {
  const error = withUserMessage(new Error('ECONNRESET'), 'utils.request.serverError')
  expect(error).toBeInstanceOf(Error)
  expect(resolveUserErrorMessage(error, 'Failed')).toBe('Server error')
  expect(resolveUserErrorMessage(new Error('Busy'), 'Failed')).toBe('Busy')
  expect(resolveUserErrorMessage({ message: 'Busy' }, 'Failed')).toBe('Busy')
  // With raw messages off 'Busy' is skipped, and only a message key could still win over the
  // fallback.
  expect(resolveUserErrorMessage(new Error('Busy'), 'Failed', { useRawMessage: false })).toBe('Failed')
  for (const wordless of [new Error(''), {}, 'text', null, undefined]) {
    expect(resolveUserErrorMessage(wordless, 'Failed')).toBe('Failed')
  }
})

/*
 * Runs the handler over one table of failures and checks, for each, the level and text handed to
 * `notify` and the two dialog flags of the UI store. Every row gets a fresh Pinia, so a flag set
 * by one row cannot leak into the next. The expected dialogs follow from the error's own type, so
 * a row without a `TransError` demands that both stay closed.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { useUiStore } from '@/core/ui'
import { withUserMessage } from '@/core/errors'
import { TransError, TransErrorType } from './transError'
import { useTransErrorHandler } from './transErrorHandler'

vi.mock('@/kit/toast', () => ({ toast: {} }))

beforeEach(() => {
  setActivePinia(createPinia())
  // The handler logs failures that are no `TransError`, which would clutter the test output.
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
})

it.each([
  ['sign-in', new TransError(TransErrorType.AUTH_ERROR, 'Sign in'), 'warning', 'Sign in'],
  ['no source', new TransError(TransErrorType.NOT_CHOOSE_DEVICE_WARNING, 'Choose'), 'warning', 'Choose'],
  ['network', new TransError(TransErrorType.NETWORK_ERROR, 'Offline'), 'error', 'Offline'],
  ['no words', new TransError(TransErrorType.UNKNOWN_ERROR, ''), 'error', 'An error occurred'],
  ['a plain error', new Error('Broken'), 'error', 'Broken'],
  ['a key', withUserMessage(new Error('x'), 'transRecord.unknownError'), 'error', 'An error occurred'],
  ['an empty error', new Error(''), 'error', 'An error occurred'],
  ['something else', { message: 'Broken' }, 'error', 'An error occurred'],
])('tells the user about %s', (_name, error, level, message) => {
  const notify = vi.fn()
  useTransErrorHandler(notify).handleTransError(error)
  expect(notify).toHaveBeenCalledExactlyOnceWith(level, message)
  const ui = useUiStore()
  const type = error instanceof TransError ? error.type : null
  expect(ui.showLoginModal).toBe(type === TransErrorType.AUTH_ERROR)
  expect(ui.showAudioSourceDialog).toBe(type === TransErrorType.NOT_CHOOSE_DEVICE_WARNING)
})

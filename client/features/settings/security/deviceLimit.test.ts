/*
 * Checks which texts count as a device limit, and when a valid one is still too low.
 */
import { expect, it } from 'vitest'
import { checkLimit } from './deviceLimit'

// Here the highest limit is the usual 5, so 6 and 1000 are well formed but too large.
it.each(['', '0', '01', '5.0', '-1', ' 5', '1e0', '6', '1000'])('refuses "%s" as a limit', (text) => {
  expect(checkLimit(text, { activeCount: 1 })).toEqual({
    isValid: false,
    error: 'Enter a whole number from 1 to 5.',
  })
})

it.each([
  ['8', ''],
  ['4', ''],
  ['3', '4 devices are signed in. Log out at least 1 before setting the limit to 3.'],
])('judges %s of at most 8 with four devices signed in', (text, error) => {
  expect(checkLimit(text, { activeCount: 4, maxDevicesLimit: 8 })).toEqual({ isValid: true, error })
})

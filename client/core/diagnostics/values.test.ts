import { expect, test } from 'vitest'
import { hashDiagnosticValue, sanitizeDiagnosticProperties } from './values'

test('the hash is stable, wraps at 32 bits and is never negative', () => {
  expect(hashDiagnosticValue('')).toBeNull()
  expect(hashDiagnosticValue(undefined)).toBeNull()
  expect(hashDiagnosticValue('ab')).toBe((97 * 31 + 98).toString(36))
  // 31 * 31 * … of this text is the smallest 32-bit number, whose absolute value needs one bit more.
  expect(hashDiagnosticValue('polygenelubricants')).toBe((2 ** 31).toString(36))
})

test('every value becomes one that the monitoring service can store', () => {
  const endless: unknown[] = []
  endless.push(endless)
  expect(
    sanitizeDiagnosticProperties({
      none: undefined,
      text: 'x'.repeat(501),
      infinite: Infinity,
      flag: false,
      list: [1, 'a'],
      endless,
    }),
  ).toEqual({
    none: null,
    text: `${'x'.repeat(500)}...`,
    infinite: null,
    flag: false,
    list: '[1,"a"]',
    endless: '',
  })
})

/*
 * Runs the address check against different service bases, which a mocked region module hands out.
 */
import { expect, it, vi } from 'vitest'
import { isSafeInvoiceFileUrl } from './fileUrl'

/**
 * Hoisted, because vi.mock is lifted above the imports and its factory needs this object.
 */
const service = vi.hoisted(() => ({ base: '' }))
vi.mock('@/core/region', () => ({ getCurrentApiBaseUrl: () => service.base }))

// The port is part of the origin, so 9 fails against a service on 8080. The blob address has the
// right origin but fails by its protocol.
it.each([
  ['https://files.example/a.pdf', 'https://api.example', true],
  ['https://ada@files.example/a.pdf', 'https://api.example', false],
  ['https://:secret@files.example/a.pdf', 'https://api.example', false],
  ['http://api.example/a.pdf', 'https://api.example', false],
  ['http://127.0.0.1:8080/a.pdf', 'https://api.example', false],
  ['http://127.0.0.1:8080/a.pdf', 'http://127.0.0.1:8080/api', true],
  ['http://127.0.0.1:9/a.pdf', 'http://127.0.0.1:8080/api', false],
  ['blob:http://127.0.0.1:8080/a', 'http://127.0.0.1:8080/api', false],
  ['/a.pdf', 'https://api.example', false],
  [undefined, 'https://api.example', false],
])('%s from the service at %s may be opened: %s', (address, base, isSafe) => {
  service.base = base
  expect(isSafeInvoiceFileUrl(address)).toBe(isSafe)
})

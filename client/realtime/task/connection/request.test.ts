/*
 * Pins down the exact address that the socket is opened with, for each kind of workspace and
 * sign-in, as plain string building without any connection.
 */
import { describe, expect, it } from 'vitest'
import { buildSocketUrl, type SocketAddress } from './request'

describe('the address of the socket', () => {
  const address: SocketAddress = {
    completeUrl: '',
    base: 'ws://localhost:8080',
    endpoint: '/api/ws/asr',
    token: 'T',
    locale: 'en-US',
    accountId: null,
  }
  // Each case replaces only the fields it names. A complete address that already has a query is
  // continued with an ampersand, and a missing token leaves its parameter empty.
  it.each([
    ['in the personal workspace', {}, 'ws://localhost:8080/api/ws/asr?token=T&lang=en-US'],
    [
      'in an organisation',
      { accountId: 12 },
      'ws://localhost:8080/api/ws/asr?token=T&lang=en-US&enterpriseAccountId=12',
    ],
    [
      "at a presentation's owner",
      { completeUrl: 'wss://api.other/ws?room=1' },
      'wss://api.other/ws?room=1&token=T&lang=en-US',
    ],
    ['signed out', { token: null }, 'ws://localhost:8080/api/ws/asr?token=&lang=en-US'],
  ])('%s', (_name, part, url) => {
    expect(buildSocketUrl({ ...address, ...part })).toBe(url)
  })
})

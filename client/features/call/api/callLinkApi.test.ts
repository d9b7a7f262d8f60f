/*
 * Checks which region, credential and device a guest's request carries, how an absent call differs
 * from an unusable answer, and which texts pass for an invitation. The first two go through the
 * real API object to a fake service; the last calls the parser directly.
 */
import { afterEach, expect, it, vi } from 'vitest'
import * as record from '@/core/credentials/record'
import * as device from '@/core/device/identity'
import { fakeService, ok, tokenOf } from '@/core/http/testing/fakeService'
import { callLinkApi } from './callLinkApi'
import { parseCallLinkInvite } from './links'

afterEach(() => vi.restoreAllMocks())

// The token goes along when the link and the credential both belong to the current region, here
// global. The device is named whenever the link does, even if the credential is from elsewhere.
it.each([
  ['global', 'global', true, true],
  ['global', 'cn', false, true],
  ['cn', 'global', false, false],
  ['cn', 'cn', false, false],
] as const)(
  'joins a call in %s with a credential of %s: signed %s, device named %s',
  async (link, region, isSigned, hasDevice) => {
    const token = tokenOf({ id: 7, region })
    vi.spyOn(record, 'readCredentials').mockReturnValue({ version: 1, token, userId: '7', region })
    vi.spyOn(device, 'cachedAccessDeviceIdentity').mockResolvedValue({ type: 'web', id: 'here' } as never)
    const service = fakeService(ok({ guestEpoch: 2, ticket: 't' }))
    await callLinkApi.joinPublic('abc', { expectedGuestEpoch: 1, guestSecret: 's', guestName: 'Li' }, link)
    expect(['X-Region', 'Authorization', 'X-Device-Id'].map((name) => service.header(name))).toEqual([
      link,
      isSigned ? `Bearer ${token}` : undefined,
      hasDevice ? 'here' : undefined,
    ])
    // With a guest secret the name is left out of the body.
    expect(JSON.parse(service.calls[0]!.data)).toEqual({ guestSecret: 's', expectedGuestEpoch: 1 })
  },
)

it('tells "no call" from an answer that says nothing', async () => {
  fakeService(ok(null), ok({ status: 'active' }))
  expect(await callLinkApi.getCurrentSession()).toBeNull()
  await expect(callLinkApi.getCurrentSession()).rejects.toBeInstanceOf(Error)
})

// Surrounding spaces, query and fragment are ignored. The padded path has 2049 characters, one
// more than the limit.
it.each([
  [' https://any.test/cn/call/a_B-1/?x=1#y ', { region: 'cn', callCode: 'a_B-1' }],
  ['/global/call/abc', { region: 'global', callCode: 'abc' }],
  ['ftp://any.test/cn/call/abc', null],
  ['https://any.test/eu/call/abc', null],
  ['https://any.test/cn/call/abc/more', null],
  ['https://any.test/cn/call/a%20bc', null],
  ['https://any.test/cn/call/ab', null],
  ['/cn/call/abc?'.padEnd(2049, 'x'), null],
  ['', null],
])('reads invitation %#', (text, invite) => {
  expect(parseCallLinkInvite(text)).toEqual(invite)
})

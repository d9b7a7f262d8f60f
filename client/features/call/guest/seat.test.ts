/*
 * Checks under which key a seat is stored, how a bare secret and a full record are read together,
 * and which of two tabs may write. Seats made by seatAt share the storage names 'key' and
 * 'key.seat' and differ in the epoch of their invitation, so each acts as a tab of its own. The
 * storage is emptied before each case, since leftovers would change the outcome.
 */
import { beforeEach, expect, it } from 'vitest'
import type { CallLinkPublicInfo } from '@shared/service/call'
import { callLinkGuestSecretKey, createGuestSeat } from './seat'

const REGIONAL = 'callLink.regionalGuestSecret.cn.abc'
const LEGACY = 'callLink.guestSecret.abc'
const seatAt = (guestEpoch: number) =>
  createGuestSeat('key', () => ({ guestEpoch, seatTaken: true }) as CallLinkPublicInfo)

beforeEach(() => localStorage.clear())

it.each([
  [[], 'cn', REGIONAL],
  [[`${LEGACY}.seat`], 'cn', LEGACY],
  [[LEGACY, `${REGIONAL}.seat`], 'cn', REGIONAL],
  [[LEGACY], 'global', REGIONAL],
] as const)('with %j stored, a browser in %s keeps the seat under %s', (stored, current, key) => {
  for (const name of stored) localStorage.setItem(name, 'x')
  expect(callLinkGuestSecretKey('abc', 'cn', current)).toBe(key)
})

// A broken record counts as no seat, even beside a good secret. A differing secret wins only if
// the invitation's epoch, here 2, is above the record's: over epoch 1 'new' wins, over epoch 2
// 'other' does not.
it.each([
  ['s', null, { secret: 's', epoch: 0, startedAt: null }],
  ['s', '{"secret":"s","epoch":1.5}', null],
  ['s', '{"secret":"","epoch":1}', null],
  ['s', '{', null],
  ['s', '{"secret":"s","epoch":1,"startedAt":9e15}', { secret: 's', epoch: 1, startedAt: null }],
  ['new', '{"secret":"s","epoch":1,"startedAt":5}', { secret: 'new', epoch: 2, startedAt: null }],
  ['other', '{"secret":"s","epoch":2,"startedAt":5}', { secret: 's', epoch: 2, startedAt: 5 }],
])('reads the secret %s and the record %s', (secret, record, seat) => {
  localStorage.setItem('key', secret)
  if (record) localStorage.setItem('key.seat', record)
  expect(seatAt(2).readGuestSeat()).toEqual(seat)
})

it('refuses everything to a tab that was overtaken, and clears no secret of another seat', () => {
  const [earlier, later] = [seatAt(4), seatAt(5)]
  later.writeGuestSeat({ secret: 's', epoch: 5, startedAt: null })
  // Both writes of the earlier tab carry epoch 4, below the stored 5, and are dropped.
  earlier.writeGuestSeat(null)
  earlier.writeGuestSeat({ secret: 'old', epoch: 4, startedAt: null })
  expect(earlier.requireOwnSeat).toThrow('guest seat unavailable')
  expect(later.requireOwnSeat()?.secret).toBe('s')
  // The record still says 's', so clearing removes the record but leaves the secret 'other' in
  // place.
  localStorage.setItem('key', 'other')
  later.writeGuestSeat(null)
  expect([localStorage.getItem('key'), localStorage.getItem('key.seat')]).toEqual(['other', null])
})

/*
 * Checks the handoff links in both directions: targets are written as addresses and read back, and
 * addresses that don't fit are refused or lead home. The setting or origin is passed in by each
 * call, so nothing depends on the environment. The last test covers the handlers that run before
 * the page is left.
 */
import { expect, it, vi } from 'vitest'
import { registerBrowserAppHandoffHandler, runBrowserAppHandoffHandlers } from './handlers'
import { type AppHandoffTarget, buildAppHandoffUrl, getAppHandoffOrigin, parseAppHandoffUrl } from './links'

const ORIGIN = 'https://open.test'
const CODE = 'AbCdEf123456'
const HOME = { type: 'home', region: 'cn' } as const

it.each([
  ['https://open.test/', ORIGIN],
  ['http://open.test', ''],
  ['https://ada@open.test', ''],
  ['https://open.test/app', ''],
  ['https://open.test/?a=1', ''],
  ['https://open.test/#a', ''],
  ['open.test', ''],
])('takes the setting %s for the origin "%s"', (setting, origin) => {
  expect(getAppHandoffOrigin(setting)).toBe(origin)
})

it.each<[AppHandoffTarget, string]>([
  [HOME, '/home?region=cn&source=web'],
  [{ type: 'call', region: 'cn', callCode: 'a_b-1' }, '/home?region=cn&source=web&callCode=a_b-1'],
  [{ type: 'speech_share', region: 'cn', shareCode: CODE }, `/speech-share/${CODE}?region=cn&source=web`],
])('writes %j as %s and reads it back', (target, rest) => {
  expect(buildAppHandoffUrl(target, ORIGIN)).toBe(ORIGIN + rest)
  // The fallback region is another one, so cn has to come from the link itself.
  expect(parseAppHandoffUrl(ORIGIN + rest, 'global', ORIGIN)).toEqual(target)
})

it('offers home for a wrong share code, and nothing for a wrong call code or without an origin', () => {
  const share = { type: 'speech_share', region: 'cn', shareCode: 'short' } as const
  expect(buildAppHandoffUrl(share, ORIGIN)).toBe(buildAppHandoffUrl(HOME, ORIGIN))
  expect(buildAppHandoffUrl({ type: 'call', region: 'cn', callCode: 'a.b' }, ORIGIN)).toBe('')
  // An empty string is kept as the origin, while undefined would bring in the default.
  expect([buildAppHandoffUrl(HOME, ''), parseAppHandoffUrl(ORIGIN, 'cn', '')]).toEqual(['', null])
})

// Null is for an address off the origin or with an unusable call code; other paths on the origin
// lead home. The blob address has the right origin and fails by its protocol alone. An empty
// callCode still counts as given.
it.each([
  ['http://open.test/home', null],
  ['https://open.test.evil.test/home', null],
  ['https://open.test:8443/home', null],
  ['https://ada@open.test/home', null],
  ['blob:https://open.test/home', null],
  ['no address', null],
  [`${ORIGIN}/home?callCode=..%2Fusage`, null],
  [`${ORIGIN}/home?callCode=`, null],
  [`${ORIGIN}/other?callCode=abc`, HOME],
  [`${ORIGIN}/speech-share/${CODE}/more`, HOME],
  [`${ORIGIN}/speech-share/%E0%A4%A`, HOME],
  [`${ORIGIN}/home?region=mars`, HOME],
  [`${ORIGIN}/home?region=%20GLOBAL`, { type: 'home', region: 'global' }],
])('reads %s as %j', (address, target) => {
  expect(parseAppHandoffUrl(address, 'cn', ORIGIN)).toEqual(target)
})

it('prepares every page that is still registered, also after one has failed', () => {
  const [gone, last] = [vi.fn(), vi.fn()]
  // The undo is called at once, so this handler must not run.
  registerBrowserAppHandoffHandler(gone)()
  registerBrowserAppHandoffHandler(() => {
    throw new Error('closed already')
  })
  registerBrowserAppHandoffHandler(last)
  runBrowserAppHandoffHandlers()
  expect([gone.mock.calls.length, last.mock.calls.length]).toEqual([0, 1])
})

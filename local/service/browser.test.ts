/*
 * Feeds browserOf real forms of user agent strings and checks the name and major version that it
 * reads from them. Many of them also name Chrome or Safari, so the cases depend on the order in
 * which the patterns are tried.
 */
import { expect, it } from 'vitest'
import { browserOf } from './browser'

const MAC = 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)'
/**
 * The bracket stays open because Firefox adds its rv part inside it.
 */
const WINDOWS = 'Mozilla/5.0 (Windows NT 10.0; Win64; x64'
const WEBKIT = 'AppleWebKit/537.36 (KHTML, like Gecko)'

it.each([
  [`${WINDOWS}) ${WEBKIT} Chrome/142.0.0.0 Safari/537.36`, 'Chrome on Windows', '142'],
  [`${WINDOWS}) ${WEBKIT} Chrome/142.0.0.0 Safari/537.36 Edg/142.0.0.0`, 'Edge on Windows', '142'],
  [`${WINDOWS}; rv:145.0) Gecko/20100101 Firefox/145.0`, 'Firefox on Windows', '145'],
  [`${MAC} AppleWebKit/605.1.15 (KHTML, like Gecko) Version/26.1 Safari/605.1.15`, 'Safari on macOS', '26'],
  [
    'Mozilla/5.0 (iPhone; CPU iPhone OS 18_7 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) CriOS/142.0.7444.77 Mobile/15E148 Safari/604.1',
    'Chrome on iOS',
    '142',
  ],
  [
    `Mozilla/5.0 (Linux; Android 10; K) ${WEBKIT} Chrome/142.0.0.0 Mobile Safari/537.36`,
    'Chrome on Android',
    '142',
  ],
  ['node', 'Web', ''],
])('names the browser and the system of %j', (userAgent, name, clientVersion) => {
  expect(browserOf(userAgent)).toMatchObject({ name, clientVersion })
})

/*
 * Google's store is recognised only when the platform is android and the channel, trimmed and in
 * lower case, is one of two accepted names.
 */
import { afterEach, expect, it } from 'vitest'
import { versionPort } from '@/core/platform'
import { isGooglePlayDistribution } from './distribution'

const plain = versionPort.running
afterEach(() => {
  versionPort.running = plain
  delete window.Capacitor
})

it.each([
  ['android', ' Google_Play ', true],
  ['android', 'google', true],
  ['android', 'huawei', false],
  ['android', null, false],
  ['ios', 'google', false],
])('on %s from %j: %s', (platform, appPlatform, expected) => {
  window.Capacitor = { isNativePlatform: () => true, getPlatform: () => platform }
  // Keeps the other running values and swaps only the channel.
  versionPort.running = () => ({ ...plain(), appPlatform })
  expect(isGooglePlayDistribution()).toBe(expected)
})

/*
 * Runs the policy check and the challenge against a fake vendor on fake time, so limits of seconds
 * or minutes pass at once. Because initAliyunCaptcha is defined beforehand, loadCaptchaScript
 * returns without inserting a script.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { sleep } from '@shared/util/time'
import { loadCaptchaConfig } from './policy'
import { runCaptchaVerification } from './verification'
import type { CaptchaOptions } from './vendor'

const POLICY = { enabled: true, configured: true, region: 'cn', prefix: 'p', sceneId: 's' }

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
})
afterEach(() => {
  vi.useRealTimers()
  // loadCaptchaScript leaves its account on the window and refuses another one as long as it is
  // there.
  delete window.AliyunCaptchaConfig
  delete window.initAliyunCaptcha
})

// Undefined means no usable policy: 3500 ms is past the limit of 3000. An explicit false is a
// valid answer and needs no other fields.
it.each([
  [{}, 0, true],
  [{}, 3500, undefined],
  [{ enabled: false, configured: false }, 0, false],
  [{ configured: false }, 0, undefined],
  [{ region: 'us' }, 0, undefined],
  [{ sceneId: ' ' }, 0, undefined],
])('a policy with %j after %i ms', async (changes, delay, enabled) => {
  const policy = loadCaptchaConfig(() => sleep(delay).then(() => ({ ...POLICY, ...changes })))
  await vi.runAllTimersAsync()
  expect((await policy)?.enabled).toBe(enabled)
})

// Expected is a token, null for cancelled, undefined for unavailable, or the error's message. A
// failed attempt turns a later timeout or breakdown into captchaFailed, but closing the popup
// stays a cancel.
it.each<[string, (vendor: CaptchaOptions, caller: AbortController) => unknown, unknown]>([
  [
    'passed at the second try',
    (vendor) => [vendor.fail(), vendor.success('token'), vendor.onError()],
    'token',
  ],
  ['answered with a blank token', (vendor) => vendor.success(' '), 'captchaFailed'],
  ['failed, then closed', (vendor) => [vendor.fail(), vendor.onClose('userDismiss')], null],
  ['failed, then left alone', (vendor) => vendor.fail(), 'captchaFailed'],
  ['failed, then broken', (vendor) => [vendor.fail(), vendor.onError()], 'captchaFailed'],
  ['broken', (vendor) => vendor.onError(), undefined],
  ['left alone', () => undefined, null],
  ['given up by the caller', (vendor, caller) => [caller.abort(), vendor.success('late')], null],
])('a challenge that is %s', async (_what, act, expected) => {
  const caller = new AbortController()
  let isShown = false
  window.initAliyunCaptcha = (vendor) => {
    vendor.getInstance({
      show: () => (isShown = true),
      hide: () => (isShown = false),
      startTracelessVerification() {},
    })
    act(vendor, caller)
  }
  const outcome = runCaptchaVerification({
    ...POLICY,
    element: '#a',
    button: '#b',
    signal: caller.signal,
  }).catch((error: Error) => error.message)
  // Also runs out the two-minute answer limit, which settles a challenge that is left alone.
  await vi.runAllTimersAsync()
  expect([await outcome, isShown]).toEqual([expected, false])
})

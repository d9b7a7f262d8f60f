/*
 * Checks how a trial session is made, reused, replaced and finished, and how content is generated
 * under it, with a fake service behind `fetch`. Each test sets answers under the last part of a
 * request's path, calls the real functions, and mostly compares the names of the requests in the
 * order they went out. The remembered session lives in local storage, which is cleared before each
 * test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { acceptAiDataConsent } from '../consent/consent'
import {
  deferred,
  fakeOnboardingService,
  type FakeOnboardingService,
  refusal,
  sessionOf,
} from '../testing/fakeOnboardingService'
import { finishOnboardingSession, generateOnboardingContent, getOrCreateOnboardingSession } from './session'
import { readStoredOnboardingSession, storeOnboardingSession } from './storedSession'

let service: FakeOnboardingService
beforeEach(async () => {
  service = await fakeOnboardingService()
  acceptAiDataConsent()
})
afterEach(() => void vi.useRealTimers())

// The second caller waits for the first and then reads `s1` again. The third wants `ja`, so it
// finishes `s1` before `s2` is created.
it('makes one session for callers that come together, and finishes it before one for another pair', async () => {
  const pairs = ['zh', 'zh', 'ja'].map((target) => getOrCreateOnboardingSession('en', target))
  expect((await Promise.all(pairs)).map(({ id }) => id)).toEqual(['s1', 's1', 's2'])
  expect(service.names()).toEqual(['sessions', 's1', 'finish', 'sessions'])
})

it.each([
  ['gets the same session', () => sessionOf('s1'), ['s1', 's1'], ['sessions', 's1']],
  ['fails too', () => refusal('device_trial_limit'), Array(2).fill('device_trial_limit'), ['sessions']],
])('makes no second session while the service is slow: who asks later %s', async (_, answer, got, asked) => {
  vi.useFakeTimers()
  const session = deferred()
  service.answers.sessions = () => session.promise
  // The deferred answer bypasses the fake's own `sessions` handler, which would have remembered
  // `s1`, so reading it needs an answer here.
  service.answers.s1 = () => sessionOf('s1')
  const obtain = () =>
    getOrCreateOnboardingSession('en', 'zh').then(
      ({ id }) => id,
      ({ code }) => code,
    )
  const callers = [obtain(), obtain()]
  // 20 s stays within the 35 s that a request may take, so the first one is still open and the
  // second caller is waiting on its promise.
  await vi.advanceTimersByTimeAsync(20_000)
  session.resolve(answer())
  expect(await Promise.all(callers)).toEqual(got)
  expect(service.names()).toEqual(asked)
})

// Either answer makes `reopen` give null, and `obtain` then goes straight on to create; it
// finishes a stored session only when that is for another pair.
it.each([
  ['closed', () => sessionOf('old', { closed: true })],
  ['expired', () => refusal('trial_unauthorized')],
])('replaces a stored session that is %s, without finishing it', async (_, answer) => {
  storeOnboardingSession(sessionOf('old'))
  service.answers.old = answer
  expect((await getOrCreateOnboardingSession('en', 'zh')).id).toBe('s1')
  expect(service.names()).toEqual(['old', 'sessions'])
})

it('keeps the stored session through an outage, and never keeps what was said', async () => {
  storeOnboardingSession(sessionOf('old'))
  // A refusal without a code becomes `trial_unavailable`, which `reopen` passes on, so the stored
  // session stays for the next attempt.
  service.answers.old = () => refusal()
  await expect(getOrCreateOnboardingSession('en', 'zh')).rejects.toMatchObject({ code: 'trial_unavailable' })

  const content = { sentences: { 1: { sourceText: 'a secret' } } }
  service.answers.old = () => sessionOf('old', { content, token: 'another' })
  expect(await getOrCreateOnboardingSession('en', 'zh')).toMatchObject({ content, token: 'token-old' })
  expect(localStorage.getItem('onboarding_trial_v1_global')).not.toContain('secret')
})

it('no longer uses a session whose finish did not get through', async () => {
  await getOrCreateOnboardingSession('en', 'zh')
  service.answers.finish = () => refusal()
  expect(await finishOnboardingSession()).toBe(false)
  expect(service.names()).toEqual(['sessions', 'finish', 'finish'])
  expect(readStoredOnboardingSession()?.closed).toBe(true)
})

it('ends a cancelled generation at once, though the service has not yet made its session', async () => {
  const session = deferred()
  service.answers.sessions = () => session.promise
  const cancellation = new AbortController()
  const input = { sourceLanguage: 'en', targetLanguage: 'zh', field: 'legal', background: '' }
  const generation = generateOnboardingContent(input, cancellation.signal)
  // The wait is already listening for the abort, because `generateOnboardingContent` runs up to it
  // without a pause.
  cancellation.abort()
  await expect(generation).rejects.toMatchObject({ name: 'AbortError' })

  service.answers.s1 = () => sessionOf('s1')
  session.resolve(sessionOf('s1'))
  // Waits for the creation that outlived the cancellation, so a `content` request would have had
  // its chance to go out.
  await getOrCreateOnboardingSession('en', 'zh')
  expect(service.names()).not.toContain('content')
})

it.each([
  ['zh', 'traditional'],
  ['ja', undefined],
])('for the target %s sends the script %s', async (targetLanguage, sent) => {
  // Without this the fake would answer with no data at all.
  service.answers.content = () => ({})
  const input = { sourceLanguage: 'en', targetLanguage, field: 'legal', background: '' }
  await generateOnboardingContent({ ...input, chineseScript: 'traditional' })
  expect(service.calls.at(-1)?.body.chineseScript).toBe(sent)
})

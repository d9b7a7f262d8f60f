/*
 * Follows the onboarding store from the rollout's answer to what it leaves behind for the rest of
 * the client. The first tests decide whether a new profile sees the flow, the next ones what
 * survives a change of account, and the last ones how the chosen languages reach the home screen.
 * The tests set the fake service's answers before they call the store, because the request goes
 * out with the first initialize.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { nextTick, reactive, ref } from 'vue'
import { useAuthStore } from '@/core/account'
import type { AuthCredentials } from '@/core/credentials'
import { fakeService, ok, tokenOf } from '@/core/http/testing/fakeService'
import { useTransRecordStore } from '@/realtime/task'
import {
  applyOnboardingLanguagePreference,
  getPairInUse,
  saveOnboardingLanguagePreference,
} from '../handoff/languagePreference'
import { hasPendingOnboardingPostLogin, savePendingOnboardingKnowledge } from '../handoff/pendingKnowledge'
import { readStoredOnboardingSession, storeOnboardingSession } from '../service/storedSession'
import { ONBOARDING_KEY } from '../storageKeys'
import {
  deferred,
  fakeOnboardingService,
  type FakeOnboardingService,
  inScope,
  refusal,
  sessionOf,
} from '../testing/fakeOnboardingService'
import { useOnboardingStore } from './store'

let service: FakeOnboardingService
beforeEach(async () => {
  fakeService(ok())
  service = await fakeOnboardingService()
})

// The last column is undefined wherever no usable answer came, which is not the same as switched
// off. An answer without showOnboarding counts as none, even though its featureEnabled is true.
// When the feature is off, a showOnboarding of true is ignored.
it.each<[string, () => unknown, string | null, boolean | undefined]>([
  ['shows it', () => ({ featureEnabled: true, showOnboarding: true }), 'desktop', true],
  ['is off', () => ({ featureEnabled: false, showOnboarding: true }), null, false],
  ['leaves a field out', () => ({ featureEnabled: true }), null, undefined],
  ['refuses', () => refusal(), null, undefined],
  ['is dead', () => Promise.reject(new TypeError('Failed to fetch')), null, undefined],
])('ends the wait of a new profile when the rollout %s', async (_, answer, shown, featureEnabled) => {
  service.answers.assign = answer
  const onboarding = useOnboardingStore()
  expect(onboarding.pending).toBe(true)
  await onboarding.initialize()
  expect([onboarding.pending, onboarding.shown, onboarding.featureEnabled]).toEqual([
    false,
    shown,
    featureEnabled,
  ])
})

// The limit is counted as 3000 / 250 = 12 ticks. Advancing by 3000 ms uses up all of them and
// aborts the request, while advancing to the next timer uses one and leaves 11, so the answer
// still counts.
it.each<[string, () => unknown, string | null]>([
  ['the service has been silent for 3 s', () => vi.advanceTimersByTime(3000), null],
  // However long the block was, the clock comes to only one of its ticks.
  ['the page was too busy to read the answer', () => vi.advanceTimersToNextTimer(), 'desktop'],
])('decides what a new profile sees when %s', async (_, wait, shown) => {
  // The clock has to be faked before initialize, which starts the interval that counts the ticks.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const answer = deferred()
  service.answers.assign = () => answer.promise
  const onboarding = useOnboardingStore()
  const opening = onboarding.initialize()
  wait()
  answer.resolve({ featureEnabled: true, showOnboarding: true })
  await opening
  expect([onboarding.pending, onboarding.shown]).toEqual([false, shown])
})

/**
 * Whatever is not given falls back to signed out, so an empty object is a sign-out, and an expired
 * user comes without a userId or a token.
 */
function become(who: Partial<AuthCredentials>): void {
  const token = who.userId ? tokenOf({ id: Number(who.userId), region: 'global' }) : null
  useAuthStore().syncCredentials({ version: 1, userId: null, region: 'global', ...who, token })
}

// The columns are who is signed in before, the credentials after, whether the session and both
// drafts are kept, and which flow is still shown. A sign-out closes the flow; another person keeps
// it open but finds it emptied.
it.each<[string, string | null, Partial<AuthCredentials>, boolean, string | null]>([
  ['the person signs out', '7', {}, false, null],
  ['somebody else signs in after their session has expired', '7', { userId: '8' }, false, 'desktop'],
  ['their session expires', '7', { expiredUserId: '7' }, true, 'desktop'],
  ['they sign in', null, { userId: '7' }, true, 'desktop'],
])('keeps what was typed and said for whoever did so: when %s', async (_, before, after, isKept, shown) => {
  become({ userId: before })
  const onboarding = useOnboardingStore()
  onboarding.shown = 'desktop'
  storeOnboardingSession(sessionOf('s1'))
  localStorage.setItem(ONBOARDING_KEY.DESKTOP_DRAFT, '{}')
  localStorage.setItem(ONBOARDING_KEY.MOBILE_DRAFT, '{}')
  // The expiry comes first as a step of its own, so that 8 signs in while the work still belongs
  // to 7.
  if (after.userId === '8') become({ expiredUserId: '7' })
  become(after)
  const kept = [
    readStoredOnboardingSession(),
    localStorage.getItem(ONBOARDING_KEY.DESKTOP_DRAFT),
    localStorage.getItem(ONBOARDING_KEY.MOBILE_DRAFT),
  ]
  expect([kept.map((one) => one !== null), onboarding.shown]).toEqual([[isKept, isKept, isKept], shown])
})

it('offers what waits for an import to the first who signs in, and to nobody after them', () => {
  useOnboardingStore()
  // Saved without an owner, so it is open to whoever signs in next. After 7 has done so, it stays
  // theirs even when they sign out.
  savePendingOnboardingKnowledge({ keywords: ['Kestrel'], context: '' })
  become({ userId: '7' })
  become({})
  expect(['8', '7'].map(hasPendingOnboardingPostLogin)).toEqual([false, true])
})

it('never enrols or holds up a device that has finished, and shares one refresh', async () => {
  // Has to be set before the store is created, as pending is expected to be false from the start.
  localStorage.setItem(ONBOARDING_KEY.COMPLETE, 'true')
  service.answers.status = () => ({ featureEnabled: true, showOnboarding: true })
  const onboarding = useOnboardingStore()
  expect(onboarding.pending).toBe(false)
  await Promise.all([onboarding.refreshFeatureStatus(), onboarding.refreshFeatureStatus()])
  // One status request comes from initialize and one from the refresh that both callers share; two
  // separate refreshes would make three. No place is asked for, so the showOnboarding in the
  // answer has no effect.
  expect([service.names(), onboarding.shown]).toEqual([['status', 'status'], null])
})

// At "languages" the choice is still open and nothing is written. "field" comes after it, so the
// pair is saved at once.
it.each([
  ['languages', false],
  ['field', true],
])('hands over the pair of a flow that is left at %s: %s', async (step, isApplied) => {
  const isShown = ref(true)
  inScope(() => {
    saveOnboardingLanguagePreference({ step, source: 'ja', target: 'en', isPreview: () => false })
    applyOnboardingLanguagePreference({
      isShown: () => isShown.value,
      isInitialized: () => true,
      featureEnabled: () => true,
    })
  })
  const hasPair = (): boolean => useTransRecordStore().actualTransLangList.includes('ja-en')
  // The saved pair has to wait as long as the onboarding is shown.
  expect(hasPair()).toBe(false)
  isShown.value = false
  await nextTick()
  // Storage is empty in both cases: the pair was either never written or removed when it was taken
  // over.
  expect([hasPair(), localStorage.getItem(ONBOARDING_KEY.LANGUAGES)]).toEqual([isApplied, null])
})

it('begins a replay with the languages in use, and hands over only others', async () => {
  useTransRecordStore().setTransLang(0, 'ko-it')
  // The pair in use is spread last and so replaces en and ja. Were it not offered by the
  // onboarding, the result would be empty and those two would stay.
  const pair = reactive({ source: 'en', target: 'ja', ...getPairInUse() })
  expect(pair).toEqual({ source: 'ko', target: 'it' })
  inScope(() =>
    saveOnboardingLanguagePreference({
      step: 'complete',
      source: () => pair.source,
      target: () => pair.target,
      isPreview: () => false,
      isReplay: true,
    }),
  )
  // The step is already past the languages, but in a replay nothing is written until one of them
  // changes.
  expect(localStorage.getItem(ONBOARDING_KEY.LANGUAGES)).toBeNull()
  pair.source = 'de'
  // The change is noted synchronously, but the write comes with the next flush.
  await nextTick()
  expect(localStorage.getItem(ONBOARDING_KEY.LANGUAGES)).toContain('"de"')
})

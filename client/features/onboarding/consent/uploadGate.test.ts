/*
 * Runs the upload gate against a fake service and plays the user by answering or cancelling the
 * shown question. The cases follow one gate through its three ends: cancelled, settled in the
 * current region, and ended by the choice of another region. Each checks the stored consent too,
 * because that may only be written at the second end. `switchRegion` is the one mocked part of the
 * region module, so the current region is still read by the real code.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { switchRegion } from '@/core/region'
import { getOrCreateOnboardingSession } from '../service/session'
import { storeOnboardingSession } from '../service/storedSession'
import { ONBOARDING_KEY } from '../storageKeys'
import {
  fakeOnboardingService,
  type FakeOnboardingService,
  sessionOf,
} from '../testing/fakeOnboardingService'
import { hasAiDataConsent } from './consent'
import { answerConsent, answerRegion, cancelRegionRequest, shownQuestion } from './regionRequest'
import { ensureOnboardingUploadConsent, isConsentCancelled } from './uploadGate'

vi.mock(import('@/core/region'), async (original) => ({
  ...(await original()),
  switchRegion: vi.fn<typeof switchRegion>(),
}))

let service: FakeOnboardingService
beforeEach(async () => {
  service = await fakeOnboardingService()
})

it('uploads nothing while the question is open, and fails every caller when it is closed', async () => {
  const callers = [getOrCreateOnboardingSession('en', 'zh'), ensureOnboardingUploadConsent()]
  // The handlers are attached before the cancel, so no rejection goes unhandled. Each outcome is
  // true only for the code `consent_cancelled`.
  const outcomes = Promise.all(callers.map((caller) => caller.catch(isConsentCancelled)))
  // No await is needed before this, since the gate opens its question synchronously.
  expect(shownQuestion.value).toBe('consent')
  cancelRegionRequest()
  expect(await outcomes).toEqual([true, true])
  expect([service.calls, hasAiDataConsent()]).toEqual([[], false])
})

it('asks consent and region once', async () => {
  const gate = ensureOnboardingUploadConsent()
  await answerConsent()
  expect([shownQuestion.value, hasAiDataConsent()]).toEqual(['region', false])
  answerRegion('global')
  await gate
  // Takes away the mark of this tab, so the second call must pass on the stored consent and the
  // remembered region alone.
  sessionStorage.clear()
  await ensureOnboardingUploadConsent()
  expect([shownQuestion.value, hasAiDataConsent()]).toEqual([null, true])
})

it.each([
  [true, 'trial_region_changed', ['true', null]],
  [false, 'trial_region_switch_failed', [null, 'draft']],
])('ends the trial for another region; a switch that answers %s gives %s', async (succeeds, code, kept) => {
  vi.mocked(switchRegion).mockResolvedValue(succeeds)
  storeOnboardingSession(sessionOf('old'))
  localStorage.setItem(ONBOARDING_KEY.DESKTOP_DRAFT, 'draft')
  const gate = ensureOnboardingUploadConsent()
  await answerConsent()
  answerRegion('cn')
  await expect(gate).rejects.toMatchObject({ code })
  expect(
    [ONBOARDING_KEY.COMPLETE, ONBOARDING_KEY.DESKTOP_DRAFT].map((key) => localStorage.getItem(key)),
  ).toEqual(kept)
  // The old session is finished whether or not the switch succeeds, and consent stays unset
  // because the gate throws before storing it.
  expect([service.names(), hasAiDataConsent()]).toEqual([['finish'], false])
})

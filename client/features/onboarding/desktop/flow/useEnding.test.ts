/*
 * Signs in with an account already present and a trial that never closes, then checks that the
 * keywords are stored while the flow is still waiting.
 */
import { expect, it, vi } from 'vitest'
import { useAuthStore } from '@/core/account'
import { tokenOf } from '@/core/http/testing/fakeService'
import { acceptAiDataConsent, rememberRegionChoice } from '../../consent/consent'
import { readPendingOnboardingKnowledge } from '../../handoff/pendingKnowledge'
import { fakeOnboardingService, inScope } from '../../testing/fakeOnboardingService'
import { useEnding } from './useEnding'

it('has kept the keywords for the import before the trial is closed, which a dead service delays', async () => {
  await fakeOnboardingService()
  acceptAiDataConsent()
  rememberRegionChoice()
  const token = tokenOf({ id: 7, region: 'global' })
  // With a user id in the store, `signIn` goes straight on to completion instead of opening the
  // login dialog.
  useAuthStore().syncCredentials({ version: 1, token, userId: '7', region: 'global' })
  const knowledge = { keywords: ['Kestrel'], context: '' }
  const complete = vi.fn()
  // Never settles, like a service that doesn't answer.
  const finishTrial = () => new Promise<void>(() => {})
  const ending = inScope(() =>
    useEnding({ isPreview: false, knowledge: () => knowledge, finishTrial, complete }),
  )
  // Not awaited, as it waits for the trial and would never return.
  void ending.signIn()
  await expect.poll(readPendingOnboardingKnowledge).toEqual(knowledge)
  expect(complete).not.toHaveBeenCalled()
})

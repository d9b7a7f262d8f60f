/*
 * Runs the first dialogs on fake timers to check when the welcome guide shows and hides. The store
 * is initialized beforehand, so the screen counts as free from the start and the wait of 1000 ms
 * begins at once. A meeting breaks that wait off, its end starts a new one, and a later meeting
 * hides the open guide.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { ref } from 'vue'
import { fakeService, ok } from '@/core/http/testing/fakeService'
import { meetingPort } from '@/core/meeting'
import { connectPort } from '@/core/port'
import { useWelcomeGuide } from '../guides/welcomeGuide'
import { fakeOnboardingService, inScope } from '../testing/fakeOnboardingService'
import { useOnboardingStore } from './store'
import { useFirstDialogs } from './useFirstDialogs'

it('opens the guide by itself, but not over a meeting that has begun', async () => {
  fakeService(ok())
  const service = await fakeOnboardingService()
  service.answers.assign = () => ({ featureEnabled: false })
  const isInMeeting = ref(false)
  onTestFinished(connectPort(meetingPort, { isInMeeting: () => isInMeeting.value }))
  const { showWelcomeGuide, resetFirstLaunch } = useWelcomeGuide()
  resetFirstLaunch()
  await useOnboardingStore().initialize()
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  inScope(useFirstDialogs)

  await vi.advanceTimersByTimeAsync(500)
  isInMeeting.value = true
  await vi.advanceTimersByTimeAsync(60_000)
  expect(showWelcomeGuide.value).toBe(false)
  isInMeeting.value = false
  // Needs the full 1000 ms again: the 500 ms that passed before the meeting don't count.
  await vi.advanceTimersByTimeAsync(1000)
  expect(showWelcomeGuide.value).toBe(true)

  // The press on Start came first.
  isInMeeting.value = true
  // No time passes here, but the watchers get their turn.
  await vi.advanceTimersByTimeAsync(0)
  expect(showWelcomeGuide.value).toBe(false)
})

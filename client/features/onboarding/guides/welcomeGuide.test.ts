/*
 * Starts the welcome guide, closes it and starts it again, with storage that works and with
 * storage that throws.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { useWelcomeGuide } from './welcomeGuide'

it.each([false, true])('opens by itself until it was closed once (storage denied: %s)', (isDenied) => {
  const guide = useWelcomeGuide()
  localStorage.clear()
  // The guide's memory belongs to its module, so it would outlive this case and keep the next one
  // closed.
  onTestFinished(guide.resetFirstLaunch)
  onTestFinished(() => void vi.restoreAllMocks())
  if (isDenied) {
    vi.spyOn(globalThis, 'localStorage', 'get').mockImplementation(() => {
      throw new DOMException('', 'SecurityError')
    })
  }
  guide.initWelcomeGuide()
  expect(guide.showWelcomeGuide.value).toBe(true)
  guide.completeWelcomeGuide()
  guide.initWelcomeGuide()
  expect(guide.showWelcomeGuide.value).toBe(false)
})

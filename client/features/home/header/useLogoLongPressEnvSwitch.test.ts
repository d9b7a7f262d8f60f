/*
 * Drives the logo's long press with a fake clock and a faked desktop bridge, up to the question
 * and the switch of stage. One composable goes through a hold that is too short, one that is
 * declined, one that is confirmed and one without the native feature. The order matters, because
 * the calls recorded by `switchTo` add up along the way.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { isNativeFeatureSupported } from '@/core/platform'
import { useLogoLongPressEnvSwitch } from './useLogoLongPressEnvSwitch'

vi.mock(import('@/core/platform'), async (original) => ({
  ...(await original()),
  isNativeFeatureSupported: vi.fn<() => boolean>(),
}))

const switchTo = vi.fn<(stage: string) => Promise<unknown>>()
const confirm = vi.fn<(question?: string) => boolean>()

beforeEach(() => {
  vi.useFakeTimers()
  vi.mocked(isNativeFeatureSupported).mockReturnValue(true)
  window.confirm = confirm
  switchTo.mockReset()
  // The question comes only if switching is enabled and the next stage is `dev` or `test`.
  const status = { switchEnabled: true, currentStage: 'dev', nextStage: 'test' }
  window.desktopAPI = { runtimeEnv: { getStatus: async () => status, switchTo } } as never
})
afterEach(() => {
  vi.useRealTimers()
  delete window.desktopAPI
})

it('offers the other stage after 800 ms, and only then swallows the click', async () => {
  const logo = effectScope().run(useLogoLongPressEnvSwitch)!
  const hold = async (milliseconds: number): Promise<boolean> => {
    logo.logoPointerHandlers.pointerdown()
    // The async variant also lets promises settle, so the status, the question and the switch are
    // through before the pointer goes up.
    await vi.advanceTimersByTimeAsync(milliseconds)
    logo.logoPointerHandlers.pointerup()
    return logo.consumeLogoLongPress()
  }
  expect(await hold(799)).toBe(false)
  confirm.mockReturnValue(false)
  expect(await hold(800)).toBe(true)
  expect(switchTo).not.toHaveBeenCalled()
  confirm.mockReturnValue(true)
  expect(await hold(800)).toBe(true)
  expect(switchTo).toHaveBeenCalledWith('test')
  // The read inside `hold` has already cleared the flag.
  expect(logo.consumeLogoLongPress()).toBe(false)

  vi.mocked(isNativeFeatureSupported).mockReturnValue(false)
  expect(await hold(2000)).toBe(false)
})

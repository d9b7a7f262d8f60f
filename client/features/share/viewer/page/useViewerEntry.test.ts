/*
 * Checks how useViewerEntry gets from arrival to the choice of a language, or turns a visitor
 * away. The first two tests sign a viewer in, open a share through a stub and poll the phase,
 * since loading is asynchronous. The last one blocks the entry with a busy call and expects the
 * way home at once.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { useAuthStore } from '@/core/account'
import { fakeService, ok, tokenOf } from '@/core/http/testing/fakeService'
import { useVersionStore } from '@/core/versions'
import { usePhoneModeStore } from '@/features/call'
import { openStores } from '../../testing/stores'
import type { SpeechShareViewer } from '../useSpeechShareViewer'
import { useViewerEntry } from './useViewerEntry'

/**
 * Has to come before arrive: the entry starts as soon as it is created, and without a sign-in it
 * would stop at 'decided'.
 */
function signInAsViewer(): void {
  openStores()
  fakeService(ok())
  const token = tokenOf({ id: 7, region: 'global' })
  useAuthStore().syncCredentials({ version: 1, token, userId: '7', region: 'global' })
}

/** Opens a share that offers these languages. */
function arrive(languages: string[] = []) {
  const setSelectedTargetLang = vi.fn()
  // Holds just what start touches on its way to 'choosing'; entering or leaving would need more
  // members.
  const viewer = {
    reset() {},
    loadPublicSession: async () => true,
    availableTargetLangs: ref(languages),
    setSelectedTargetLang,
  }
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const options = { viewer: viewer as unknown as SpeechShareViewer, shareCode: ref('ROOM'), goHome() {} }
  const { phase } = scope.run(() => useViewerEntry(options))!
  return { phase, setSelectedTargetLang }
}

it('offers the languages although the shell does not say what it can do', async () => {
  signInAsViewer()
  vi.spyOn(useVersionStore(), 'initVersionInfo').mockRejectedValue(new Error('platform_unknown'))
  const { phase } = arrive()
  await expect.poll(() => phase.value).toBe('choosing')
})

// The second column lists the expected calls, each as its arguments. For 'sw', 'nb-NO' nothing
// offered matches 'sw', then 'nb' is looked up as 'no', which is offered. 'sw-KE' alone matches
// nothing, so the setter isn't called.
it.each([
  [['ar-EG', 'en-US'], [['ar']]],
  [['sw', 'nb-NO'], [['no']]],
  [['zh-TW'], [['zh']]],
  [['sw-KE'], []],
])('offers a device set to %j first of all %j', async (device, chosen) => {
  signInAsViewer()
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(device)
  const { phase, setSelectedTargetLang } = arrive(['zh', 'ja', 'no', 'ar'])
  await expect.poll(() => phase.value).toBe('choosing')
  expect(setSelectedTargetLang.mock.calls).toEqual(chosen)
})

it('sends the host of a call back to it', () => {
  openStores()
  fakeService(ok())
  vi.spyOn(usePhoneModeStore(), 'isBusy', 'get').mockReturnValue(true)
  const viewer = { reset() {} } as SpeechShareViewer
  const goHome = vi.fn()
  const scope = effectScope()
  onTestFinished(() => scope.stop())

  // No polling is needed: start reaches goHome before its first await, and so before it would load
  // the session that this stub lacks.
  scope.run(() => useViewerEntry({ viewer, shareCode: ref('ROOM'), goHome }))
  expect(goHome).toHaveBeenCalledOnce()
})
